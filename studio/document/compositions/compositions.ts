/*
 * Reads timelines and edits compositions wherever they are at the moment: open in the live stores,
 * held on the navigation trail, or stored as records. Reads go through currentState, which lays
 * the live or held content over the record, so views, indexes and counts see edits that the record
 * lacks. Edits run inside one history command, and those that touch items pass through
 * changeEveryTimeline, where returning the same object means that a timeline has not changed. New
 * compositions take their size from the project unless told otherwise, and a sequence is opened
 * after its command has run.
 */
import { newId } from '@/base/ids'
import { noteFeatureUse } from '@/base/telemetry'
import { translate } from '@/base/translate'
import { compositionPatch } from '../core/composition-snapshots'
import { CompositionsStore } from '../core/compositions-store'
import { runHistoryCommand } from '../core/history'
import { type ItemPatch, patchItem } from '../core/item-patch'
import { normalizeTimelineItem } from '../core/item-rules'
import {
  CompositionNavigationStore,
  currentTimeline,
  MAIN_TIMELINE_NAME,
  TopLevelSequencesStore,
} from '../core/navigation-store'
import { patchRecord } from '../core/patch-record'
import { PlaybackStore } from '../core/playback-store'
import { CurrentProjectStore } from '../core/project-store'
import { ShadersStore } from '../core/shaders-store'
import { useTimelineStore } from '../core/timeline-store'
import { createTrack, layersInOrder } from '../core/tracks'
import type {
  Composition,
  CompositionSnapshot,
  CustomShaderDefinition,
  LiveTimeline,
  ProjectMetadata,
  Scene3DSettings,
  TimelineItem,
} from '../records'
import { isSupportedProjectFps } from '../values/canvas-rules'
import {
  asCrossDissolve,
  type CompositionIndex,
  compositionContains,
  removeItemsFromTimeline,
} from './composition-rules'
import { changeEveryTimeline } from './every-timeline'
import { copyTimeline } from './timeline-copy'

/** One timeline with its canvas, its bus and its markers. */
export interface TimelineView
  extends LiveTimeline,
    Pick<ProjectMetadata, 'width' | 'height' | 'backgroundColor' | 'motionBlur' | 'colorSpace' | 'scene3d'>,
    Partial<Pick<ProjectMetadata, 'colorBlending' | 'textParentScale'>>,
    Pick<CompositionSnapshot, 'fps' | 'busAudioEq' | 'markers' | 'inPoint' | 'outPoint'> {
  /** Null is the main timeline. */
  id: string | null
  name: string
  masterBusDb: number
  /** What the compositions that it plays start from. */
  projectScene3d: Scene3DSettings
  shaders: CustomShaderDefinition[]
  /**
   * The length that is set, or the end of the last item where it is 0.
   */
  durationFrames: number
  /** Of a composition. */
  startFrame?: number
  /** Beside a composition. */
  mainTimeline?: CompositionSnapshot
}

const COMPOSITE_LIMITS = { width: 7680, height: 4320, seconds: 3600 } as const
const DEFAULT_COMPOSITE_SECONDS = 10

/** Every composition as it stands now, whether it is open, held or stored. */
export function allCompositions(): Composition[] {
  const { compositions } = CompositionsStore.getState()
  const current = compositions.map(currentState)
  // Hands back the store's own array while nothing is ahead of its record, so callers that compare
  // by identity see no change.
  return current.every((composition, at) => composition === compositions[at]) ? compositions : current
}

/** An unknown id gives the main timeline: compare the view's `id` before you write to it. */
export function getTimelineForComposition(id: string | null): TimelineView {
  const stored = id === null ? undefined : CompositionsStore.getState().getComposition(id)
  const composition = stored && currentState(stored)
  const timeline = currentTimeline(composition?.id ?? null) ?? EMPTY_TIMELINE
  const { items, tracks, transitions, keyframes, busAudioEq, markers, inPoint, outPoint } = timeline
  const project = projectCanvas()
  // The main timeline has no length of its own; 0 leads to the content's end below.
  const own = composition ?? { ...project, durationInFrames: 0 }
  const isComposite = composition?.editorKind === 'composite-2d'
  const contentEnd = items.reduce((end, item) => Math.max(end, item.from + item.durationInFrames), 0)
  // The project's values come first and are overridden where a composition has its own, so colour
  // space or motion blur reach a composition's view from the project. The background follows the
  // project except in a 2D composition.
  return {
    ...project,
    id: composition?.id ?? null,
    name: composition?.name ?? MAIN_TIMELINE_NAME,
    tracks,
    items,
    transitions,
    keyframes,
    fps: own.fps,
    width: own.width,
    height: own.height,
    backgroundColor: isComposite ? composition.backgroundColor : project.backgroundColor,
    scene3d: composition?.scene3d ? { ...project.scene3d, ...composition.scene3d } : project.scene3d,
    projectScene3d: project.scene3d ?? NO_SETTINGS,
    busAudioEq,
    masterBusDb: PlaybackStore.getState().masterBusDb,
    shaders: ShadersStore.getState().shaders,
    durationFrames: own.durationInFrames || contentEnd,
    markers,
    inPoint,
    outPoint,
    ...(composition?.startFrame && { startFrame: composition.startFrame }),
    ...(composition && { mainTimeline: currentTimeline(null) }),
  }
}

/** The layers, as expressions number them, and key containers of every timeline. */
export function compositionIndex(): CompositionIndex {
  const { textParentScale } = projectCanvas()
  const views = [null, ...allCompositions().map(({ id }) => id)].map(getTimelineForComposition)
  const entries = views.map(({ id, name, width, height, fps, items, tracks, keyframes }) => ({
    id: id ?? 'main',
    name,
    canvas: { width, height, fps, ...(textParentScale && { textParentScale }) },
    layers: layersInOrder(items, tracks),
    entries: keyframes,
  }))
  return { byId: new Map(entries.map((entry) => [entry.id, entry])) }
}

/** Whether a clip of this composition on the open timeline would play inside itself. */
export function compositionContainsEdited(id: string): boolean {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  // A composition cannot hold the main timeline, so nothing on it can play inside itself.
  if (activeCompositionId === null) return false
  // With the open edits laid over, so that a clip nested a moment ago already counts.
  const byId = new Map(allCompositions().map((composition) => [composition.id, composition]))
  return compositionContains(activeCompositionId, id, byId)
}

/** The clips that play these compositions, on the main timeline and in others. */
export function countItemReferences(compositionIds: readonly string[]): {
  itemIds: string[]
  rootReferenceCount: number
  nestedReferenceCount: number
  totalReferenceCount: number
} {
  const wanted = new Set<string | undefined>(compositionIds)
  // Clips alone are counted; a transition that plays the composition is not.
  const playing = (items: readonly TimelineItem[]) =>
    items.filter((item) => item.compositionId && wanted.has(item.compositionId))
  const inRoot = playing(currentTimeline(null)?.items ?? [])
  const nested = allCompositions().flatMap((composition) => playing(composition.items))
  // The ids are made unique but the counts are not, so an id found on two timelines gives one
  // entry and a total of 2.
  return {
    itemIds: [...new Set([...inRoot, ...nested].map((item) => item.id))],
    rootReferenceCount: inRoot.length,
    nestedReferenceCount: nested.length,
    totalReferenceCount: inRoot.length + nested.length,
  }
}

/** An empty timeline with a tab of its own. */
export function createSequence(name?: string, open = true): string {
  const video = createTrack({ tracks: [], kind: 'video', order: 0 })
  const { width, height, fps, backgroundColor } = projectCanvas()
  // The length 0 makes the view measure the content, so the sequence grows with its clips.
  const sequence: Composition = {
    id: newId(),
    name: name?.trim() || freeName(translate('timeline.sequences.stem')),
    editorKind: 'sequence',
    items: [],
    tracks: [video, createTrack({ tracks: [video], kind: 'audio', order: 1 })],
    transitions: [],
    keyframes: [],
    width,
    height,
    fps,
    durationInFrames: 0,
    ...(backgroundColor && { backgroundColor }),
  }
  runHistoryCommand('CREATE_SEQUENCE', () => addSequence(sequence), { sequenceId: sequence.id })
  if (open) openSequence(sequence.id)
  return sequence.id
}

/** Beside the tab of its original; null copies the main timeline, an unknown id nothing. */
export function duplicateSequence(sourceId: string | null, name?: string, open = true): string | undefined {
  const source = getTimelineForComposition(sourceId)
  // An unknown id comes back as the main timeline with the id null. Without this check the main
  // timeline would be copied in its place.
  if (source.id !== sourceId) return undefined
  const { width, height, backgroundColor } = projectCanvas()
  const { busAudioEq, inPoint, outPoint, fps, durationFrames } = source
  // Taken from the record, because the view's `scene3d` is already merged with the project's and
  // would fix those settings in the copy.
  const { scene3d, compositionControls, startFrame } =
    CompositionsStore.getState().getComposition(sourceId ?? '') ?? {}
  // copyTimeline comes first, so what follows wins. Size and background are the project's, the
  // rate is the source's, and the length becomes a fixed number: a source of length 0 whose last
  // clip ends at 50 gives a copy of 50 frames.
  const sequence: Composition = {
    ...copyTimeline({ ...source, compositionControls }),
    id: newId(),
    name: name?.trim() || freeName(translate('projects.copyName', { name: source.name })),
    editorKind: 'sequence',
    width,
    height,
    fps,
    durationInFrames: durationFrames,
    ...(backgroundColor && { backgroundColor }),
    ...(busAudioEq && { busAudioEq }),
    ...(inPoint !== null && { inPoint }),
    ...(outPoint !== null && { outPoint }),
    ...(scene3d && { scene3d }),
    ...(startFrame && { startFrame }),
  }
  const details = { sourceId, sequenceId: sequence.id, itemCount: sequence.items.length }
  runHistoryCommand('DUPLICATE_SEQUENCE', () => addSequence(sequence, sourceId ?? undefined), details)
  if (open) openSequence(sequence.id)
  return sequence.id
}

/** A 2D composition with a canvas and a length of its own. */
export function createCompositeComposition(
  settings: Partial<
    Pick<Composition, 'fps' | 'width' | 'height' | 'durationInFrames' | 'name' | 'backgroundColor'>
  > = {},
): string {
  const canvas = projectCanvas()
  // An unsupported rate is dropped without a word in favour of the live timeline's.
  const fps =
    settings.fps && isSupportedProjectFps(settings.fps) ? settings.fps : useTimelineStore.getState().fps
  // Rounds first, then holds the value between 1 and the limit: 0 becomes 1 and a width of 10,000
  // becomes 7680.
  const within = (value: number, highest: number) => Math.min(highest, Math.max(1, Math.round(value)))
  const backgroundColor = settings.backgroundColor ?? canvas.backgroundColor
  // Without a length it lasts 10 seconds, 250 frames at 25 fps, and a given one ends at 3600
  // seconds, 86,400 frames at 24 fps. A length of 0 is not the same as none: it becomes a single
  // frame.
  const composition: Composition = {
    id: newId(),
    name: settings.name?.trim() || freeName(translate('editor.addLayer.Composition')),
    editorKind: 'composite-2d',
    items: [],
    tracks: [],
    transitions: [],
    keyframes: [],
    fps,
    width: within(settings.width ?? canvas.width, COMPOSITE_LIMITS.width),
    height: within(settings.height ?? canvas.height, COMPOSITE_LIMITS.height),
    durationInFrames: within(
      settings.durationInFrames ?? fps * DEFAULT_COMPOSITE_SECONDS,
      Math.round(fps * COMPOSITE_LIMITS.seconds),
    ),
    ...(backgroundColor && { backgroundColor }),
  }
  runHistoryCommand(
    'CREATE_COMPOSITE_COMPOSITION',
    () => CompositionsStore.getState().addComposition(composition),
    { compositionId: composition.id, editorKind: composition.editorKind },
  )
  return composition.id
}

/** Clips that still bear its old name take the new one too. */
export function renameCompoundClip(id: string, name: string): boolean {
  const nextName = name.trim()
  const composition = CompositionsStore.getState().getComposition(id)
  if (!composition || !nextName || composition.name === nextName) return false
  runHistoryCommand(
    'RENAME_COMPOUND_CLIP',
    () => {
      CompositionsStore.getState().updateComposition(id, { name: nextName })
      // Compares with the name read before the update. A label that was changed by hand no longer
      // matches and stays.
      changeItemsEverywhere((item) =>
        item.compositionId === id && item.label === composition.name
          ? patchItem(item, { label: nextName })
          : item,
      )
      // The trail keeps its own copy of the name, which the record's update does not reach.
      CompositionNavigationStore.setState(({ breadcrumbs }) => ({
        breadcrumbs: breadcrumbs.map((crumb) =>
          crumb.compositionId === id ? { ...crumb, label: nextName } : crumb,
        ),
      }))
    },
    { compositionId: id, nextName },
  )
  return true
}

/** With the clips that play it. One that is open, or that the way to the open timeline leads through, stays. */
export function deleteComposition(id: string): boolean {
  const { breadcrumbs } = CompositionNavigationStore.getState()
  if (!CompositionsStore.getState().getComposition(id)) return false
  // The open timeline and those held behind it are on this trail, and removing one would leave the
  // navigation on a composition without a record.
  if (breadcrumbs.some((crumb) => crumb.compositionId === id)) return false
  const { itemIds } = countItemReferences([id])
  const clipIds = new Set(itemIds)
  runHistoryCommand(
    'DELETE_COMPOSITION',
    () => {
      const { topLevelSequenceIds, setTopLevelSequenceIds } = TopLevelSequencesStore.getState()
      if (topLevelSequenceIds.includes(id)) {
        setTopLevelSequenceIds(topLevelSequenceIds.filter((sequenceId) => sequenceId !== id))
      }
      const { compositions, setCompositions } = CompositionsStore.getState()
      setCompositions(compositions.filter((composition) => composition.id !== id))
      changeEveryTimeline((timeline) => {
        // Removing a clip takes its transitions along. What is left can still be a transition
        // between other clips that plays this composition, and that one becomes a dissolve instead
        // of pointing at a missing record.
        const kept = removeItemsFromTimeline(timeline, clipIds)
        const isPlayed = kept.transitions?.some((transition) => transition.compositionId === id)
        if (!isPlayed) return kept
        const transitions = kept.transitions?.map((transition) =>
          transition.compositionId === id ? asCrossDissolve(transition) : transition,
        )
        return { ...kept, transitions }
      })
    },
    { compositionId: id, itemCount: itemIds.length },
  )
  return true
}

/** Patches an item in whichever timeline holds it; false when nothing changed. */
export function updateProjectItem(itemId: string, patch: ItemPatch): boolean {
  return runHistoryCommand(
    'UPDATE_PROJECT_ITEM',
    () =>
      changeItemsEverywhere((item) => {
        const next = item.id === itemId ? patchItem(item, patch) : item
        // The rules run on the patched item alone, so the others keep their identity and their
        // timelines count as unchanged.
        return next === item ? item : normalizeTimelineItem(next)
      }),
    { itemId, updates: Object.keys(patch) },
  )
}

/** Takes items out of whichever timelines hold them, with their keys and transitions. */
export function removeProjectItems(itemIds: readonly string[]): void {
  const ids = new Set(itemIds)
  runHistoryCommand(
    'REMOVE_PROJECT_ITEMS',
    () => changeEveryTimeline((timeline) => removeItemsFromTimeline(timeline, ids)),
    { count: itemIds.length },
  )
}

/**
 * One shared object, so that views without a project scene stay equal by identity; it must not be
 * written to.
 */
const NO_SETTINGS: Scene3DSettings = {}

/**
 * Serves where currentTimeline has nothing to give. The view takes its rate from the project or
 * the composition, so the 30 here does not reach it.
 */
const EMPTY_TIMELINE: CompositionSnapshot = {
  compositionId: null,
  items: [],
  tracks: [],
  transitions: [],
  keyframes: [],
  fps: 30,
  currentFrame: 0,
  zoomLevel: 1,
  scrollPosition: 0,
  markers: [],
  inPoint: null,
  outPoint: null,
}

/** The open composition and those on the trail are ahead of their records. */
function currentState(composition: Composition): Composition {
  const { activeCompositionId, stashStack } = CompositionNavigationStore.getState()
  const { id } = composition
  if (id !== activeCompositionId && !stashStack.some((held) => held.compositionId === id)) return composition
  const timeline = currentTimeline(id)
  // patchRecord keeps the record itself when nothing differs, which the comparison in
  // allCompositions relies on.
  return timeline ? patchRecord(composition, compositionPatch(composition, timeline)) : composition
}

function changeItemsEverywhere(change: (item: TimelineItem) => TimelineItem): boolean {
  return changeEveryTimeline((timeline) => {
    const items = timeline.items.map(change)
    // A new timeline object signals a change, so it is made only when some item was replaced.
    return items.some((item, at) => item !== timeline.items[at]) ? { ...timeline, items } : timeline
  })
}

function projectCanvas(): Partial<ProjectMetadata> & Pick<ProjectMetadata, 'width' | 'height' | 'fps'> {
  const metadata = CurrentProjectStore.getState().currentProject?.metadata
  // The metadata comes last and wins; size and rate before it serve while no project is loaded.
  return { width: 1920, height: 1080, fps: useTimelineStore.getState().fps, ...metadata }
}

function addSequence(sequence: Composition, afterId?: string): void {
  // The record goes in before its tab, so that the tab does not name a composition that is not
  // there yet.
  CompositionsStore.getState().addComposition(sequence)
  TopLevelSequencesStore.getState().addTopLevelSequence(sequence.id, afterId)
}

function openSequence(id: string): void {
  CompositionNavigationStore.getState().switchToSequence(id)
  noteFeatureUse('sequence-tab')
}

/** The name, numbered where another composition has it. */
function freeName(stem: string): string {
  const taken = new Set(CompositionsStore.getState().compositions.map((composition) => composition.name))
  // Counts from 1 and takes the first gap: with 1 and 3 in use the new name ends in 2. The first
  // name gets a number as well.
  let number = 1
  while (taken.has(`${stem} ${number}`)) number++
  return `${stem} ${number}`
}
