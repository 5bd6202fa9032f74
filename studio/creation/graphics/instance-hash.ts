/*
 * Computes a fingerprint of a graphic from its source, its control values and the hashes of its
 * resources. Details that don't affect the picture are removed or put in order first, and the rest
 * is hashed as JSON.
 */
import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { GraphicSource } from '@quobrix/agent-core/graphics/records'
import { graphicBytesFingerprint } from '@quobrix/agent-core/graphics/stored-scenes'

/** The same for graphics that look the same, whichever media of the library they were made from. */
export async function graphicInstanceHash(
  source: GraphicSource,
  values: GraphicValues,
  resourceHashes: Readonly<Record<string, string>>,
): Promise<string> {
  const content = {
    source: source.kind === 'html' ? withoutMediaIds(source) : source,
    values: sortedEntries(values),
    resources: sortedEntries(resourceHashes),
  }
  return graphicBytesFingerprint(new TextEncoder().encode(JSON.stringify(content)))
}

/**
 * Assets keep just their names, and storyboard references their time and role. The files' contents
 * still count, through the resource hashes.
 */
function withoutMediaIds(scene: Extract<GraphicSource, { kind: 'html' }>) {
  return {
    ...scene,
    assets: scene.assets.map(({ name }) => name),
    ...(scene.storyboard && {
      storyboard: scene.storyboard.map(({ reference, ...state }) => ({
        ...state,
        ...(reference && { reference: { atSeconds: reference.atSeconds, role: reference.role } }),
      })),
    }),
  }
}

function sortedEntries<Value>(record: Readonly<Record<string, Value>>): [string, Value][] {
  // JSON keeps the order in which keys were added, so b, a and a, b would otherwise hash
  // differently.
  return Object.entries(record).sort(([one], [other]) => one.localeCompare(other))
}
