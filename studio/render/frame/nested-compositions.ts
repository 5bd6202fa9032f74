/*
 * Turns timelines into the data that their layers are drawn from, both for an open timeline and
 * for the compositions nested in it at any depth. `NestedCompositions` walks down from the root
 * and rebuilds only what has another record than before; a new root has to go through
 * `replaceRoot` before `refresh` can take it up. A clip then takes its composition's data from the
 * render context, lays its own control values over it and maps its frame to one inside. Reuse goes
 * by object identity, so a record or data object changed in place would go unnoticed.
 */
import type { RenderSpan } from '@/animation/records'
import { cameraSchedule } from '@/animation/values/camera-schedule'
import { buildEvaluationContext } from '@/animation/values/evaluate-item'
import { itemSourceFrameAt } from '@/animation/values/source-time'
import { compositionsShownBy } from '@/document/compositions/composition-rules'
import { applyCompositionControlValues } from '@/document/compositions/control-values'
import { effectsRevision } from '@/document/core/effect-registry'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import type { Composition, CompositionItem, Scene3DSettings } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { effectiveScene3d } from '@/scene3d/placement/scene-settings'
import type { CompositionRenderData, RenderContext } from '../records'
import { buildRenderPlan, buildTrackRenderState, type RenderPlan, withoutGuideTracks } from './render-plan'
import { tracksOnCopies } from './reversed-copies'

/**
 * What an open timeline and a nested composition have in common, so that one function can build
 * both. Missing lists count as empty and a missing `startFrame` as 0.
 */
type DrawnTimeline = Pick<ExportComposition, 'fps' | 'width' | 'height' | 'durationInFrames' | 'tracks'> &
  Partial<Pick<ExportComposition, 'transitions' | 'keyframes' | 'markers' | 'scene3d' | 'startFrame'>> &
  Pick<Composition, 'compositionControls'>

/** A timeline whose tracks hold their items, in the form that its layers are drawn from. */
export function buildCompositionRenderData(
  timeline: DrawnTimeline,
  renderMode: 'preview' | 'export',
): CompositionRenderData {
  const { fps, transitions = [], keyframes = [], markers = [] } = timeline
  // A preview decodes ahead for its clips, so it puts them on their copies itself.
  const tracks =
    renderMode === 'export' ? tracksOnCopies(timeline.tracks, fps, keyframes, transitions) : timeline.tracks
  const { visibleTrackIds } = buildTrackRenderState(tracks)
  return {
    fps,
    durationInFrames: timeline.durationInFrames,
    startFrame: timeline.startFrame ?? 0,
    width: timeline.width,
    height: timeline.height,
    compositionControls: timeline.compositionControls,
    sortedTracks: tracks
      .map(({ id, order, items }) => ({
        id,
        order: order ?? 0,
        visible: visibleTrackIds.has(id),
        items,
      }))
      .sort((a, b) => b.order - a.order),
    heardTracks: timeline.tracks,
    keyframesMap: new Map(keyframes.map((entry) => [entry.itemId, entry])),
    itemsById: new Map(tracks.flatMap(({ items }) => items.map((item) => [item.id, item]))),
    // Its own layers, also where it is an open composition and the root would be the main timeline.
    expressionItems: buildEvaluationContext(
      { ...timeline, compositionId: null },
      () => new Map(),
    ).root.getItems(),
    transitions,
    markers,
    scene3d: timeline.scene3d,
    activeCameraAt: cameraSchedule(
      tracks,
      tracks.flatMap(({ items }) => items),
    ),
  }
}

/** The compositions that a render plays at any depth, each made ready when its record is another one. */
export class NestedCompositions {
  /**
   * Keyed by composition id. The map itself stays the same object through every refresh, so
   * whoever holds it sees the new entries.
   */
  readonly data = new Map<string, CompositionRenderData>()
  /** What the data was made of. */
  private records = new Map<string, Composition>()

  /**
   * Starts as true because `every` on the still empty records is true as well, and the first
   * `refresh` would otherwise return without walking anything.
   */
  private isRootNew = true

  constructor(
    private root: ExportComposition,
    private readonly renderMode: 'preview' | 'export',
  ) {}

  /** Another state of the timeline that plays them. */
  replaceRoot(root: ExportComposition): void {
    // The project's 3D settings are worked into each nested entry, which the records cannot show.
    // Forgetting the records makes the next `refresh` rebuild all that are still shown. The
    // comparison needs the old root, so it comes before the assignment.
    if (projectSceneOf(root) !== projectSceneOf(this.root)) this.records.clear()
    this.root = root
    this.isRootNew = true
  }

  refresh(): void {
    const { compositionById, tracks, transitions } = this.root
    const before = this.records
    if (!this.isRootNew && [...before].every(([id, record]) => compositionById.get(id) === record)) return
    this.isRootNew = false
    const records = new Map<string, Composition>()
    const open = compositionsShownBy(
      tracks.flatMap((track) => track.items),
      transitions,
    )
    for (let id = open.pop(); id !== undefined; id = open.pop()) {
      const composition = compositionById.get(id)
      // An id without a record gets no entry. The check on `records` also ends the walk where
      // compositions show one another: if A shows B and B shows A, the second visit to A stops
      // here.
      if (!composition || records.has(id)) continue
      records.set(id, composition)
      open.push(...compositionsShownBy(composition.items, composition.transitions))
      // An unchanged record keeps its data object, and with it the render plan and the clips'
      // resolved copies, which are both looked up by that object.
      if (before.get(id) !== composition)
        this.data.set(id, nestedRenderData(composition, this.renderMode, projectSceneOf(this.root)))
    }
    // What the walk no longer reached is dropped. A Map allows deleting the current key while its
    // keys are iterated.
    for (const id of this.data.keys()) if (!records.has(id)) this.data.delete(id)
    this.records = records
  }
}

function projectSceneOf({ scene3d, projectScene3d }: ExportComposition): Scene3DSettings | undefined {
  return projectScene3d ?? scene3d
}

/** The composition with the clip's own control values in its layers; kept while neither changes. */
export function subCompositionRenderData(
  item: CompositionItem,
  { subCompRenderData, instanceSubCompRenderDataCache: instances }: RenderContext,
): CompositionRenderData | null {
  const source = subCompRenderData.get(item.compositionId)
  const overrides = item.compositionControlOverrides
  // Clips without overrides share the composition's own data object, and so its render plan.
  if (!source || !overrides) return source ?? null
  // One result is held for each clip id. A new `overrides` object counts as a change even if it
  // holds the same values.
  const known = instances.get(item.id)
  if (known?.source === source && known.overrides === overrides) return known.resolved
  const resolved = withControlValues(source, overrides)
  instances.set(item.id, { source, overrides, resolved })
  return resolved
}

/** The frame of the composition that the clip shows; null outside it. */
export function compositionFrameAt(
  item: CompositionItem,
  frame: number,
  { fps, durationInFrames }: CompositionRenderData,
  rctx: RenderContext,
  renderSpan?: RenderSpan,
): number | null {
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const inner = itemSourceFrameAt(item, frame, rctx.fps, fps, renderSpan, keyframes, durationInFrames)
  // The end is exclusive: with a duration of 30, inner frame 29 still shows and 30 gives null.
  return inner >= 0 && inner < durationInFrames ? inner : null
}

function withControlValues(
  source: CompositionRenderData,
  overrides: Record<string, string>,
): CompositionRenderData {
  const items = [...source.itemsById.values()]
  const controls = source.compositionControls?.controls ?? []
  const changed = applyCompositionControlValues(items, controls, overrides)
  if (changed === items) return source
  const itemsById = new Map(changed.map((item) => [item.id, item]))
  // Swaps in the changed items by id and keeps the order of the list.
  const current = <Item extends { id: string }>(list: readonly Item[]) =>
    list.map((item) => (itemsById.get(item.id) as Item | undefined) ?? item)
  return {
    ...source,
    itemsById,
    sortedTracks: source.sortedTracks.map((track) => ({ ...track, items: current(track.items) })),
    expressionItems: current(source.expressionItems),
  }
}

/**
 * Weak keys let a plan go together with its data.
 */
const plans = new WeakMap<CompositionRenderData, { revision: number; plan: RenderPlan }>()

/** Kept as long as the data; custom shaders tell which layers only feed them. */
export function renderPlanOf(data: CompositionRenderData): RenderPlan {
  // The data object alone does not settle the plan: after a change in the effect registry, the
  // same data is planned again.
  const revision = effectsRevision()
  const known = plans.get(data)
  if (known?.revision === revision) return known.plan
  const plan = buildRenderPlan({ tracks: data.sortedTracks, transitions: data.transitions })
  plans.set(data, { revision, plan })
  return plan
}

/** A stored composition has its items beside its tracks; an export leaves the guides out. */
function nestedRenderData(
  composition: Composition,
  renderMode: 'preview' | 'export',
  project: Scene3DSettings | undefined,
): CompositionRenderData {
  const { tracks, items, transitions = [] } = composition
  const all = { tracks, items, transitions }
  const drawn = renderMode === 'export' ? withoutGuideTracks(all) : all
  // Guides are taken out before the items are put on their tracks, since
  // `buildCompositionRenderData` reads items from the tracks alone.
  const timeline = {
    ...composition,
    tracks: rebuildTracksFromItems(drawn.items, drawn.tracks),
    transitions: [...drawn.transitions],
    scene3d: effectiveScene3d(composition.scene3d, project),
  }
  return buildCompositionRenderData(timeline, renderMode)
}
