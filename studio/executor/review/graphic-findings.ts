import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { checkGraphicScene } from '@quobrix/agent-core/scenes/code-layer-checks'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import type { GraphicItem, TimelineItem } from '@/document/records'
import type { ReviewFinding } from '../records'

/** A stored scene with the names of the files that it brings. */
interface LoadedGraphic {
  source: GraphicScene
  files: readonly string[]
  /** The media that the project holds. */
  mediaIds?: ReadonlySet<string>
}

/** Null for a scene that can't be read. */
export type LoadGraphic = (item: GraphicItem) => Promise<LoadedGraphic | null>

/** Code layers that still wait for their scene, and what is wrong in the source of the others, once a scene. */
export async function graphicFindings(
  items: readonly TimelineItem[],
  loadGraphic: LoadGraphic,
): Promise<ReviewFinding[]> {
  const graphics = items.filter((item) => item.type === 'graphic')
  const findings = graphics.filter(({ pending }) => pending).map(placeholderFinding)
  const firstOfRevision = new Map<string, GraphicItem>()
  for (const item of graphics) {
    if (!firstOfRevision.has(item.scene.revision)) firstOfRevision.set(item.scene.revision, item)
  }
  for (const item of firstOfRevision.values()) {
    const graphic = item.pending ? null : await loadGraphic(item)
    if (!graphic) continue
    const { source, files, mediaIds } = graphic
    findings.push(
      ...checkGraphicScene(source, files, mediaIds).map((found) => ({ ...found, itemId: item.id })),
    )
  }
  return findings
}

function placeholderFinding({ id, label, from }: GraphicItem): ReviewFinding {
  const message = `"${outsideText(label)}" is still a placeholder: fill it with quobrix graphic revise --item-id <id> --source-file …, or delete it.`
  return { category: 'editability', code: 'placeholder', severity: 'fail', message, frame: from, itemId: id }
}
