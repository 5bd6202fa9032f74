/*
 * Turns stored compositions into what a render takes, and tells when such a composition has to be
 * rendered anew. The render data joins the composition's own fields with the colour settings of
 * the open project. The version follows nested compositions through their items and transitions
 * and gives each record a number by its identity, so it relies on records being replaced and not
 * edited in place.
 */
import { compositionsShownBy } from '@/document/compositions/composition-rules'
import { allCompositions } from '@/document/compositions/compositions'
import { CurrentProjectStore } from '@/document/core/project-store'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import type { Canvas, Composition, Scene3DSettings } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { effectiveScene3d } from '@/scene3d/placement/scene-settings'

/** A stored composition as a render takes it, with its items on their tracks. */
export function compositionRenderData(
  composition: Composition,
  textParentScale: Canvas['textParentScale'],
  scene3d?: Scene3DSettings,
): ExportComposition {
  const {
    fps,
    width,
    height,
    durationInFrames,
    startFrame,
    backgroundColor,
    transitions = [],
    keyframes = [],
  } = composition
  // These belong to the project, not to the composition; they are undefined while no project is
  // open.
  const { colorSpace, colorBlending, motionBlur } =
    CurrentProjectStore.getState().currentProject?.metadata ?? {}
  return {
    fps,
    width,
    height,
    durationInFrames,
    startFrame,
    backgroundColor,
    textParentScale,
    colorSpace,
    colorBlending,
    motionBlur,
    tracks: rebuildTracksFromItems(composition.items, composition.tracks),
    transitions,
    keyframes,
    markers: composition.markers,
    scene3d: effectiveScene3d(composition.scene3d, scene3d),
    projectScene3d: scene3d ?? {},
    compositionById: new Map(allCompositions().map((entry) => [entry.id, entry])),
  }
}

/** Another text whenever something that the composition shows has changed; undefined when a part is missing. */
export function compositionContentVersion(
  id: string,
  compositions: ReadonlyMap<string, Composition>,
): string | undefined {
  const versions = new Map<string, number>()
  const open = [id]
  for (let next = open.pop(); next !== undefined; next = open.pop()) {
    // Keeps a composition that is shown twice from being listed twice, and ends the walk if
    // compositions show each other.
    if (versions.has(next)) continue
    const composition = compositions.get(next)
    // One gap at any depth voids the whole version.
    if (!composition) return undefined
    versions.set(next, numberOf(composition))
    open.push(...compositionsShownBy(composition.items, composition.transitions))
  }
  // With a numbered 3 and showing b numbered 1, this gives "a:3,b:1".
  return [...versions].map(([shown, version]) => `${shown}:${version}`).join()
}

/** Records are replaced when they change, so that each state has a number of its own. */
const numbers = new WeakMap<Composition, number>()
let lastNumber = 0

/**
 * An edited record is a new key and gets the next number; the same object keeps the one it has.
 */
function numberOf(composition: Composition): number {
  const known = numbers.get(composition)
  if (known !== undefined) return known
  numbers.set(composition, ++lastNumber)
  return lastNumber
}
