/*
 * Builds one film for each seed, runs random edits on it and checks after each that the document
 * holds together. An edit is planned, run, compared with the moment before, undone, redone, then
 * saved and loaded; the first fault ends that film. What counts as a fault hangs on the scope and
 * the named clips of the edit, so a scope that is too wide hides damage and one too narrow raises
 * false alarms. The random generator, the stores and the remembered lags are shared, so films must
 * run one after another.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { worldTransformOf } from '@/animation/values/parents'
import { localFrameToSourceTime, sourceTimeRequest } from '@/animation/values/source-time'
import { seededRandom } from '@/base/seeded-random'
import { allCompositions } from '@/document/compositions/compositions'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore, nextHistoryEntry, stepEditorHistory } from '@/document/core/history'
import { removeItems } from '@/document/core/item-commands'
import { itemEnd, referencedItemIds } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups, linkedAudioItemOf, linkedCompanionOffset } from '@/document/core/linked-clips'
import { addMarker, attachMarkerTrigger, moveMarker } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { clipsMeetAtCut } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import { CURRENT_SCHEMA_VERSION } from '@/document/load/migrations'
import { loadProjectDocument } from '@/document/load/read-project'
import { assembleProjectDocument } from '@/document/load/save-timeline'
import { projectStorageForm, serializeTimeline } from '@/document/load/storage-form'
import type {
  EditorSnapshot,
  ItemKeyframes,
  Marker,
  Project,
  TimelineItem,
  Transition,
} from '@/document/records'
import { rateStretchItem, reverseItems, setTimeRemapEnabled } from '@/editing/clips/clip-modes'
import { followsItsClip } from '@/editing/clips/cuts'
import { commitFreezeFrame } from '@/editing/clips/freeze-frame'
import { duplicateItems, moveItem } from '@/editing/clips/move'
import { closeAllGaps, closeGap, rippleDeleteItems } from '@/editing/clips/ripple'
import { joinItems, splitAllItemsAtFrame, splitItem } from '@/editing/clips/split'
import { addTransition, removeTransitions } from '@/editing/clips/transition-commands'
import { rippleTrimItem, rollingEdit, slideItem, slipEdit, trimItem } from '@/editing/clips/trim'
import { addKeyframes } from '@/editing/keys/keyframe-commands'
import { layersBoundTo } from '@/editing/structure/compound-changes'
import { dissolveClip } from '@/editing/structure/compound-requests'
import { groupItemsInBox, ungroupItems } from '@/editing/structure/groups'
import { openTransformResolver, setTransformParentForItems } from '@/editing/structure/parents'
import { openEditor, startRun } from '@/executor/core/editor-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { ClipClipboardStore } from '@/ui/timeline/clips/clip-clipboard'
import { wireEdits } from './wire-edits'

/** A failure names its seed: EDIT_SEED repeats it, EDIT_FILMS and EDIT_COUNT search further. */
const FILMS = Number(process.env.EDIT_FILMS ?? 40)
/**
 * The defaults make up to 2400 edits, 40 films of 60; a film that runs empty or fails ends sooner.
 */
const EDITS = Number(process.env.EDIT_COUNT ?? 60)
/**
 * Only says where counting begins: to run a single film, EDIT_FILMS has to be 1 as well.
 */
const FIRST_SEED = Number(process.env.EDIT_SEED ?? 1)
const CANVAS = { width: 1920, height: 1080, fps: 30 }

/**
 * Sets how strict the checks are. For 'same-film' the sampled frames must look as before; for
 * 'named' the other clips must keep their place and length; for 'ripple' they may move, shrink or
 * vanish but keep speed and type; 'ripple-alone' also skips the check that picture and sound stay
 * in step.
 */
type Scope = 'same-film' | 'named' | 'ripple' | 'ripple-alone'

interface Edit {
  name: string
  /** What may change: nothing that is seen, the named clips alone, or also where others lie, with or without their sound. */
  scope: Scope
  /**
   * Ids of the clips that may change. Their link groups are added by takenAlong where the edit
   * takes them along. An empty list means that no clip is expected to change beyond what the scope
   * allows.
   */
  named: string[]
  run(): unknown
}

/**
 * Replaced by a seeded generator in editFilm. The helpers below look it up at each call, so they
 * follow the replacement.
 */
let random = Math.random
const below = (count: number) => Math.floor(random() * count)
/**
 * Needs a list that is not empty, as the result is taken to be there.
 */
const pick = <T>(list: readonly T[]): T => list[below(list.length)]!
/**
 * Gives between one and `most` entries: picks that repeat fall together, so a wish for three can
 * yield one.
 */
const some = <T>(list: readonly T[], most: number): T[] => [
  ...new Set(Array.from({ length: 1 + below(most) }, () => pick(list))),
]

const store = () => ItemsStore.getState()

beforeAll(wireEdits)

/**
 * Sets up a film in which edits run into links, a transition, mattes, parents, tracking, keys, a
 * speed ramp, a marker trigger and a locked track. Places of layers are drawn from the shared
 * generator, so one more or one less layer here changes all later edits of a seed.
 */
function makeFilm(): void {
  openEditor()
  const media = { id: 'media', fileName: 'film.mp4', mimeType: 'video/mp4', audioCodec: 'aac' } as never
  MediaLibraryStore.setState({ currentProjectId: 'film', isLoading: false, mediaById: { media } })
  CompositionsStore.getState().setCompositions([])
  const source = { sourceStart: 300, sourceDuration: 3000 }
  // Picture and sound share a link group but may be cut at different frames. The source of the
  // sound is shifted by as much as its place: the picture of 'two' begins at 100 and its sound at
  // 110, so the sound starts at source frame 310 and both stay in step.
  const shot = (id: string, from: number, end: number, sound: [number, number]) => [
    makeClip(id, 'V1', from, end, { ...source, sourceEnd: 300 + end - from, linkedGroupId: `${id}+` }),
    makeClip(`${id}-sound`, 'A1', sound[0], sound[1], {
      ...{ ...source, sourceStart: 300 + sound[0] - from, sourceEnd: 300 + sound[1] - from },
      linkedGroupId: `${id}+`,
    }),
  ]
  // The given fields are spread last and so replace the defaults, as where 'words' becomes a
  // subtitle and drops its transform.
  const layer = (id: string, trackId: string, from: number, end: number, fields: object = {}) =>
    ({
      ...{
        id,
        trackId,
        from,
        durationInFrames: end - from,
        label: id,
        type: 'shape',
        shapeType: 'rectangle',
      },
      transform: { x: below(400), y: below(300), width: 200, height: 100, rotation: 0, opacity: 1 },
      ...fields,
    }) as TimelineItem
  // Frames 300 to 420 are the source range that clip 'two' plays, so the tracked face covers the
  // whole clip.
  const samples = [300, 360, 420].map((at) => ({ frame: at, x: at / 600, y: 0.5, width: 0.1, height: 0.1 }))
  const motionTracks = [{ id: 'face', label: 'Face', kind: 'face', samples, mediaId: 'media' }]
  fillTimeline({
    items: [
      ...shot('one', 0, 100, [0, 110]),
      ...shot('two', 100, 220, [110, 205]).map((clip) =>
        clip.type === 'video' ? ({ ...clip, motionTracks } as TimelineItem) : clip,
      ),
      ...shot('three', 220, 300, [205, 300]),
      ...shot('fast', 340, 400, [340, 400]),
      makeClip('late', 'V2', 420, 500, source),
      layer('card', 'V3', 20, 180),
      layer('matte', 'V4', 20, 180),
      layer('child', 'V5', 40, 300, { trackMatte: { itemId: 'matte', mode: 'alpha' } }),
      layer('title', 'V6', 60, 160, { type: 'text', text: 'Title' }),
      layer('logo', 'V7', 0, 500),
      layer('hat', 'V9', 110, 210, {
        trackFollow: { clipId: 'two', trackId: 'face', channels: ['position'], offset: { x: 0, y: 0 } },
      }),
      layer('words', 'V10', 220, 300, {
        ...{ type: 'subtitle', mediaId: 'media', cues: [], transform: undefined },
        source: { type: 'transcript', mediaId: 'media', clipId: 'three' },
        transcript: { updatedAt: 1, cues: [{ id: 'cue', startSeconds: 10, endSeconds: 12, text: 'Hello' }] },
      }),
      makeClip('music', 'A2', 0, 480, { mediaId: 'song', ...source, sourceEnd: 780 }),
    ],
    tracks: { V7: { locked: true }, V8: {}, A3: {} },
  })
  // Keys count from the start of their clip: frame 50 of 'fast' is frame 390 of the film.
  addKeyframes([
    { itemId: 'two', property: 'opacity', frame: 0, value: 0 },
    { itemId: 'two', property: 'opacity', frame: 110, value: 1 },
    { itemId: 'card', property: 'x', frame: 0, value: 0 },
    { itemId: 'card', property: 'x', frame: 150, value: 300 },
    { itemId: 'fast', property: 'speedRamp', frame: 0, value: 1 },
    { itemId: 'fast', property: 'speedRamp', frame: 50, value: 2 },
  ])
  addTransition({ leftClipId: 'one', rightClipId: 'two', durationInFrames: 12 })
  setTransformParentForItems({ childItemIds: ['child'], parentItemId: 'card', frame: 60, canvas: CANVAS })
  const marker = addMarker(50, undefined, 'Beat', { clipId: 'one' })
  attachMarkerTrigger(marker, { kind: 'zoom', itemId: 'two', scale: 1.2, durationInFrames: 20 })
  // No undo may reach back into the setup, or later edits would work on half a film.
  HistoryStore.getState().clearHistory()
}

/** Into a composition, or back out of it. */
function openAnotherTimeline(): void {
  const { activeCompositionId, enterComposition, leaveTo } = CompositionNavigationStore.getState()
  const inner = store().items.flatMap(({ compositionId }) => compositionId ?? [])
  // With nested clips about, there is an even chance of going into one. Otherwise an open
  // composition is left, and on the outermost timeline nothing happens.
  if (inner.length > 0 && below(2) === 0) enterComposition(pick(inner))
  else if (activeCompositionId) leaveTo(0)
}

/**
 * Wraps all clips outside locked tracks in one composition and opens it, so that the edits run
 * inside. The logo on its locked track stays behind. History is cleared again so that no undo
 * takes the wrapping apart.
 */
function moveFilmIntoComposition(): void {
  const ids = store().items.flatMap(({ id, trackId }) => (isTrackLocked(trackId) ? [] : [id]))
  CompositionNavigationStore.getState().enterComposition(createCompoundClip('Scene', ids) as string)
  HistoryStore.getState().clearHistory()
}

const agent = (tool: Parameters<ReturnType<typeof startRun>['call']>[0], args: object) =>
  startRun().call(tool, args)
/**
 * Goes through the tool instead of the editing functions, so that both ways into the document meet
 * the same checks.
 */
const agentEdit = (operation: object) => agent('edit_timeline', { summary: 'Edit', operations: [operation] })

/**
 * Draws clip, frames and track first, then picks one edit. The list holds functions, so only the
 * picked one is built. What was drawn may not suit the edit, as a join without a neighbour; such
 * an edit does nothing and editFilm counts it as refused.
 */
function planEdit(): Edit {
  const { items, tracks } = store()
  const item = pick(items)
  const id = item.id
  // The 1 makes the end of the clip possible too, so cuts exactly on either edge are tried.
  const inside = item.from + below(item.durationInFrames + 1)
  // From -30 to 29, so trims and slips go both ways and now and then by nothing.
  const frames = below(60) - 30
  const frame = below(600)
  const trackId = pick(tracks).id
  const edge = pick(['start', 'end'] as const)
  // The clip that starts exactly where this one ends on the same track, or undefined. Joins, rolls
  // and transitions need such a cut.
  const beside = items.find((other) => other.trackId === item.trackId && other.from === itemEnd(item))
  const several = some(items, 3).map((entry) => entry.id)
  // A compound also takes in the layers bound to the chosen ones. They leave the timeline as well,
  // so they have to be named with the rest.
  const whole = [...new Set([...several, ...layersBoundTo(several)])]
  const edit = (name: string, scope: Scope, run: () => unknown, named = [id]): Edit => ({
    ...{ name, scope, run, named },
  })
  return pick([
    () => edit(`split ${id} ${inside}`, 'same-film', () => splitItem(id, inside)),
    () =>
      edit(`agent split ${id} ${inside}`, 'same-film', () =>
        agentEdit({ type: 'split_clip', itemId: id, atFrame: inside }),
      ),
    () => edit(`split all ${frame}`, 'same-film', () => splitAllItemsAtFrame(frame), []),
    () => edit(`join ${id} ${beside?.id}`, 'same-film', () => beside && joinItems([id, beside.id])),
    () =>
      edit(
        `agent join ${id} ${beside?.id}`,
        'same-film',
        async () => beside && agent('join_clips', { itemIds: [id, beside.id] }),
      ),
    () => edit(`trim ${id} ${edge} ${frames}`, 'named', () => trimItem(id, edge, frames)),
    () =>
      edit(`agent trim ${id} ${edge}`, 'named', () =>
        agentEdit({ type: 'trim_clip', itemId: id, edge, frames: 1 + Math.abs(frames) }),
      ),
    () => edit(`ripple trim ${id} ${edge} ${frames}`, 'ripple', () => rippleTrimItem(id, edge, frames)),
    () =>
      edit(
        `roll ${id} ${beside?.id} ${frames}`,
        'named',
        () => beside && rollingEdit(id, beside.id, frames),
        [id, beside?.id ?? id],
      ),
    () => edit(`slip ${id} ${frames}`, 'named', () => slipEdit(id, frames)),
    () => edit(`slide ${id} ${frames}`, 'ripple', () => slideItem(id, frames)),
    () => edit(`move ${id} ${frame}`, 'named', () => moveItem(id, frame)),
    () => edit(`move ${id} ${frame} ${trackId}`, 'named', () => moveItem(id, frame, trackId)),
    () =>
      edit(`agent move ${id} ${frame} ${trackId}`, 'named', () =>
        agentEdit({ type: 'move_clip', itemId: id, atFrame: frame, trackId }),
      ),
    () => edit(`remove ${several}`, 'named', () => removeItems(several), several),
    () =>
      edit(
        `agent delete ${several}`,
        'named',
        () => agentEdit({ type: 'delete_clips', itemIds: several }),
        several,
      ),
    () => edit(`ripple delete ${id}`, 'ripple', () => rippleDeleteItems([id])),
    () => edit(`agent ripple delete ${id}`, 'ripple', () => agent('ripple_delete_clips', { itemIds: [id] })),
    () => edit(`close gap ${trackId} ${frame}`, 'ripple', () => closeGap(trackId, frame), []),
    () => edit(`close gaps ${trackId}`, 'ripple', () => closeAllGaps(trackId), []),
    () =>
      edit(
        `duplicate ${several}`,
        'named',
        () =>
          duplicateItems(
            several,
            several.map((one) => ({
              trackId: store().itemById.get(one)!.trackId,
              from: 1000 + store().itemById.get(one)!.from + store().maxItemEndFrame,
            })),
          ),
        [],
      ),
    () =>
      edit(
        `agent duplicate ${several}`,
        'named',
        () => agent('duplicate_clips', { itemIds: several, atFrame: store().maxItemEndFrame + 10 }),
        [],
      ),
    () =>
      edit(
        `transition ${id} ${beside?.id}`,
        'named',
        () => beside && addTransition({ leftClipId: id, rightClipId: beside.id, durationInFrames: 10 }),
        [id, beside?.id ?? id],
      ),
    () =>
      edit(`freeze ${id} ${inside}`, 'ripple-alone', () =>
        commitFreezeFrame({
          ...{ item, atFrame: inside, durationFrames: 40, fps: CANVAS.fps, src: 'blob:still' },
          media: { id: 'media', fileName: 'still.png', width: 1920, height: 1080 } as never,
          ...{ sampleTimeSeconds: 0, discard: async () => {} },
        }),
      ),
    () =>
      edit(
        `copy ${several} and paste ${frame}`,
        'named',
        () => {
          // The clipboard stays filled afterwards, so a plain paste later in this film may bring
          // back clips that have since been changed or removed.
          ClipClipboardStore.getState().copyClips(several)
          ClipClipboardStore.getState().pasteClips(frame)
        },
        [],
      ),
    () => edit(`paste ${frame}`, 'named', () => ClipClipboardStore.getState().pasteClips(frame), []),
    () =>
      edit(
        'remove transition',
        'named',
        () =>
          removeTransitions(
            TransitionsStore.getState()
              .transitions.slice(0, 1)
              .map((entry) => entry.id),
          ),
        [],
      ),
    () =>
      edit(`stretch ${id}`, 'ripple', () =>
        rateStretchItem(id, item.from, Math.round(item.durationInFrames / 2), (item.speed ?? 1) * 2),
      ),
    () =>
      edit(`agent speed ${id}`, 'ripple', () =>
        agentEdit({ type: 'set_speed', itemId: id, speed: pick([0.5, 1, 2]) }),
      ),
    () => edit(`compound ${several}`, 'named', () => createCompoundClip(undefined, whole), whole),
    () =>
      edit(
        `agent compound ${several}`,
        'named',
        () => agentEdit({ type: 'create_compound_clip', itemIds: whole }),
        whole,
      ),
    () =>
      edit(
        `compound and dissolve ${whole}`,
        'same-film',
        () => {
          // Both steps go into one history entry, because editFilm undoes a single step and then
          // expects the state from before the edit.
          HistoryStore.getState().group({ type: 'ROUND_TRIP' }, () => {
            const compositionId = createCompoundClip(undefined, whole)
            const clip = compositionId && store().items.find((entry) => entry.compositionId === compositionId)
            if (clip) dissolveClip(clip.id)
          })
        },
        whole,
      ),
    () => {
      // Without a composition the drawn clip is used, so dissolving something that cannot be
      // dissolved is tried too. Linked partners are named outright, as takenAlong leaves them out
      // when linked selection is off.
      const nested = items.find((entry) => entry.type === 'composition') ?? item
      const both = expandToLinkGroups(items, [nested.id])
      return edit(`dissolve ${nested.id}`, 'named', () => dissolveClip(nested.id), both)
    },
    () =>
      edit(
        `group ${several}`,
        new Set(several.map((one) => store().itemById.get(one)?.transformParent?.parentItemId)).size === 1
          ? 'same-film'
          : 'named',
        () => groupItemsInBox({ childItemIds: several, frame, canvas: CANVAS }),
        several,
      ),
    () => {
      const group = items.find((entry) => entry.type === 'controller') ?? item
      return edit(
        `ungroup ${group.id}`,
        'named',
        () => ungroupItems({ groupItemIds: [group.id], frame: group.from, canvas: CANVAS }),
        [group.id],
      )
    },
    () =>
      edit(`parent ${id} ${several[0]}`, 'named', () =>
        setTransformParentForItems({ childItemIds: [id], parentItemId: several[0], frame, canvas: CANVAS }),
      ),
    () =>
      edit(`key ${id}`, 'named', () =>
        addKeyframes([{ itemId: id, property: 'opacity', frame: below(item.durationInFrames), value: 0.5 }]),
      ),
    () =>
      edit(
        `marker ${frame} on ${id}`,
        'named',
        () => addMarker(frame, undefined, undefined, { clipId: id }),
        [],
      ),
    () =>
      edit(
        `agent group ${several}`,
        'named',
        () => agentEdit({ type: 'group_clips', itemIds: several }),
        several,
      ),
    () =>
      edit(`agent parent ${id} ${several[0]}`, 'named', () =>
        agentEdit({ type: 'set_parent', itemIds: [id], parentItemId: several[0] }),
      ),
    () =>
      edit(`agent matte ${id} ${several[0]}`, 'named', () =>
        agentEdit({ type: 'set_track_matte', itemIds: [id], matteItemId: several[0] }),
      ),
    () => edit(`agent link ${several}`, 'named', () => agent('link_clips', { itemIds: several }), several),
    () => edit(`agent unlink ${id}`, 'named', () => agent('unlink_clips', { itemIds: [id] })),
    () =>
      edit(
        `agent reorder ${id} ${beside?.id}`,
        'ripple',
        async () => beside && agent('reorder_clips', { itemIds: [beside.id, id] }),
      ),
    () => {
      // Turns the remap on where there is none and off where there is one, so repeated picks on a
      // clip go both ways.
      const enabled = item.timeRemapExtrapolation === undefined
      return edit(`${enabled ? 'remap' : 'end remap of'} ${id}`, 'named', () =>
        setTimeRemapEnabled({ itemIds: [id], enabled, fps: CANVAS.fps }),
      )
    },
    () => {
      // The whole group is handed over and named, so picture and sound may both change whatever
      // the linked selection says.
      const group = expandToLinkGroups(items, [id])
      const clips = items.filter((one) => group.includes(one.id))
      return edit(`reverse ${id}`, 'named', () => reverseItems(clips, []), group)
    },
    () =>
      edit(
        `cut on marker ${id}`,
        'named',
        () => {
          const marker = MarkersStore.getState().markers[0]
          if (marker && !followsItsClip(item))
            attachMarkerTrigger(marker.id, { kind: pick(['cut', 'accent']), itemId: id })
        },
        [id, beside?.id ?? id],
      ),
    () => {
      // A marker with triggers can take clips along when it moves, so the edit counts as a ripple;
      // one without triggers has to leave the clips where they are.
      const marker = MarkersStore.getState().markers[0]
      return edit(
        `move marker ${frame}`,
        marker?.triggers ? 'ripple' : 'named',
        () => marker && moveMarker(marker.id, frame),
        [],
      )
    },
  ])()
}

interface Look {
  /**
   * Built from type and origin, not from the id: the pieces of a split clip have ids of their own
   * but share an origin, so the film still looks the same after the cut.
   */
  key: string
  /** The frame of the source, then the place on the canvas. */
  values: number[]
}

/** Each layer that shows or sounds at a frame: what of its source, and where. */
function filmAt(frame: number): Look[] {
  const resolver = openTransformResolver(frame, CANVAS)
  // The end frame no longer belongs to a clip: with a cut at 100, frame 99 shows the left one and
  // frame 100 the right one.
  const shown = store().items.filter(
    (item) =>
      item.from <= frame && frame < itemEnd(item) && item.type !== 'controller' && !followsItsClip(item),
  )
  return shown.map((item) => {
    const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
    const request = sourceTimeRequest(item, keyframes, frame - item.from, CANVAS.fps)
    // Seconds become frames, so that the tolerance in isSameLook means about one frame. A layer
    // without media has no source time and counts as 0.
    const source = item.mediaId ? localFrameToSourceTime(request) * CANVAS.fps : 0
    const { x, y, width, height, rotation, opacity } = worldTransformOf(item, resolver)
    // Opacity is stretched to 0 to 100, because on a scale of 0 to 1 even a layer that vanished
    // would lie within the tolerance. Sound has no place at all.
    const place = item.type === 'audio' ? [] : [x, y, width, height, rotation, opacity * 100]
    return {
      key: `${item.type} ${item.originId ?? item.id}`,
      values: [source, ...place].map((number) => Math.round(number * 10) / 10),
    }
  })
}

interface Moment {
  snapshot: EditorSnapshot
  film: Map<number, Look[]>
}

/**
 * 95 and 130 lie on either side of the cut at 100, 215 and 260 on either side of the one at 220,
 * and 350 and 385 inside the clip with the speed ramp.
 */
const SAMPLES = [5, 55, 95, 130, 170, 215, 260, 350, 385, 450]

/**
 * Reads the stores as they are now, so the moment before an edit has to be taken before it runs.
 */
const takeMoment = (): Moment => ({
  snapshot: captureEditorSnapshot(),
  film: new Map(SAMPLES.map((frame) => [frame, filmAt(frame)])),
})

/**
 * Overlaps are judged from the state after the edit alone. The other checks also take the state
 * before it, so that older faults and permitted changes are not blamed on this edit.
 */
function findFaults(edit: Edit, before: Moment, after: Moment): string[] {
  return [
    ...overlaps(after.snapshot),
    ...looseEnds(edit, before.snapshot, after.snapshot),
    ...outOfStep(edit, before.snapshot, after.snapshot),
    ...touchedOthers(edit, before.snapshot, after.snapshot),
    ...(edit.scope === 'same-film' ? changedFilm(before, after) : []),
  ]
}

function overlaps({ items }: Pick<EditorSnapshot, 'items'>): string[] {
  // Sorted by track and then by start, so that clips which collide stand next to each other. A
  // clip up to 100 and one from 100 on merely touch; a start at 99 is reported.
  const inOrder = items.toSorted((a, b) =>
    a.trackId < b.trackId ? -1 : a.trackId > b.trackId ? 1 : a.from - b.from,
  )
  return inOrder.flatMap((item, at) => {
    const next = inOrder[at + 1]
    return next?.trackId === item.trackId && next.from < itemEnd(item)
      ? [`${item.id} overlaps ${next.id}`]
      : []
  })
}

/**
 * Lists in words each reference that leads nowhere. It serves the open timeline as well as nested
 * and held ones, so transitions, keys and markers may be absent and then count as none. The
 * wording matters: looseEnds compares these texts and cuts the missing id out of them, so both
 * have to change together.
 */
function references({
  items,
  transitions,
  keyframes,
  markers,
  tracks,
}: {
  items: TimelineItem[]
  tracks: { id: string }[]
  transitions?: Transition[]
  keyframes?: ItemKeyframes[]
  markers?: Marker[]
}): string[] {
  const ids = new Set(items.map((item) => item.id))
  const trackIds = new Set(tracks.map((track) => track.id))
  const compositions = new Set(allCompositions().map(({ id }) => id))
  const named: [string, string | undefined][] = [
    ...items.flatMap((item) =>
      [...referencedItemIds(item), item.transformParent?.parentItemId].map(
        (id): [string, string | undefined] => [`item ${item.id}`, id],
      ),
    ),
    ...(keyframes ?? []).map((entry): [string, string] => ['keys', entry.itemId]),
    ...(transitions ?? []).flatMap((entry): [string, string][] => [
      ['transition', entry.leftClipId],
      ['transition', entry.rightClipId],
    ]),
    ...(markers ?? []).flatMap((marker): [string, string | undefined][] => [
      ['marker', marker.clipId],
      ...(marker.triggers ?? []).map((trigger): [string, string] => ['trigger', trigger.itemId]),
    ]),
  ]
  return [
    ...named.flatMap(([holder, id]) => (id && !ids.has(id) ? [`${holder} names ${id}, which is gone`] : [])),
    ...items.flatMap((item) => (trackIds.has(item.trackId) ? [] : [`${item.id} lies on no track`])),
    ...items.flatMap((item) =>
      item.compositionId && !compositions.has(item.compositionId) ? [`${item.id} plays nothing`] : [],
    ),
  ]
}

/**
 * Reports what the edit left dangling: references in the open timeline, transitions whose clips no
 * longer meet, and references and overlaps in compositions and held timelines.
 */
function looseEnds({ name, scope }: Edit, before: EditorSnapshot, after: EditorSnapshot): string[] {
  // Nested and held timelines are included, so that an old fault which merely moves with its clip,
  // as into a compound, is not taken for a new one.
  const known = new Set([
    ...references(before),
    ...[...before.compositions, ...before.heldTimelines].flatMap(references),
  ])
  const originOf = ({ type, originId, id }: TimelineItem) => `${type} ${originId ?? id}`
  // Goes by origin, so a clip that lives on in its pieces does not count as removed and references
  // to it must still lead somewhere.
  const origins = new Set(after.items.map(originOf))
  // What named a layer that was removed whole shows that it is missing.
  const removed = [...before.items, ...before.compositions.flatMap(({ items }) => items)].filter(
    (item) => followsItsClip(item) || (scope !== 'same-film' && !origins.has(originOf(item))),
  )
  // From 'item a names b, which is gone' this keeps 'b, which is gone', so a target that was
  // missing before is excused whoever names it now.
  const missed = new Set([...known].map((fault) => fault.split(' names ')[1]))
  // Three things excuse a fault: the target was missing before, a paste brought a layer without
  // its partner, or the target was removed whole. The last two cover only items and triggers; keys
  // and transitions have to go with their clip.
  const isTold = (fault: string) =>
    missed.has(fault.split(' names ')[1]) ||
    (name.includes('paste') && /^(item|trigger)/.test(fault)) ||
    (/^(item|trigger)/.test(fault) && removed.some(({ id }) => fault.includes(` names ${id},`)))
  return [
    ...references(after).filter((fault) => !known.has(fault) && !isTold(fault)),
    ...after.transitions.flatMap(({ leftClipId, rightClipId, trackId }) => {
      const left = after.items.find(({ id }) => id === leftClipId)
      const right = after.items.find(({ id }) => id === rightClipId)
      // A missing clip is left to the check of references.
      if (!left || !right) return []
      const isWhole =
        left.trackId === trackId && right.trackId === trackId && clipsMeetAtCut(itemEnd(left), right.from)
      return isWhole ? [] : [`the transition between ${leftClipId} and ${rightClipId} is broken`]
    }),
    ...[...allCompositions(), ...after.heldTimelines].flatMap((composition) =>
      [
        ...references(composition).filter((fault) => !known.has(fault) && !isTold(fault)),
        ...overlaps(composition),
      ].map((fault) => `in ${'name' in composition ? composition.name : 'a held timeline'}: ${fault}`),
    ),
  ]
}

/** The clips that an edit takes along: those of one link group, unless the person edits them singly. */
function takenAlong({ name, named }: Edit, items: readonly TimelineItem[]): Set<string> {
  // Agent edits take link groups along whatever the setting; edits by hand do so only while linked
  // selection is on.
  const isLinked = useTimelineStore.getState().linkedSelectionEnabled || name.startsWith('agent')
  return new Set(isLinked ? expandToLinkGroups(items, named) : named)
}

/**
 * Reports pictures whose linked sound lay in step before the edit and no longer does. Pairs that
 * cannot be judged, or were already apart, are passed over, and a difference of one frame is let
 * through.
 */
function outOfStep(edit: Edit, before: EditorSnapshot, after: EditorSnapshot): string[] {
  if (edit.scope === 'ripple-alone') return []
  // With linked selection off, a picture may be moved without its sound. The named clips and their
  // partners are then exempt, and a ripple, which also shifts clips that are not named, is not
  // checked at all.
  const isSingle = !useTimelineStore.getState().linkedSelectionEnabled
  if (isSingle && edit.scope === 'ripple') return []
  const movedAlone = new Set(isSingle ? expandToLinkGroups(before.items, edit.named) : [])
  const ids = new Map(before.items.map((item) => [item.id, item]))
  return after.items.flatMap((item) => {
    if (item.type !== 'video' || movedAlone.has(item.id)) return []
    const sound = linkedAudioItemOf(after.items, item)
    const isRamped = after.keyframes.some(
      (entry) =>
        entry.itemId === item.id && entry.properties.some(({ property }) => property === 'speedRamp'),
    )
    // With a ramp or unequal speeds the distance between picture and sound changes along the clip,
    // so a single offset says nothing.
    if (!sound || isRamped || (sound.speed ?? 1) !== (item.speed ?? 1)) return []
    const former = ids.get(item.id)
    // For a clip that was there before, only the sound it already had is compared; a new partner
    // has no earlier distance.
    if (former && linkedAudioItemOf(before.items, former)?.id !== sound.id) return []
    // Narrowed to these two clips, so that another member of the link group is not measured
    // instead.
    const offsetIn = (items: readonly TimelineItem[]) =>
      linkedCompanionOffset(
        items.filter(({ id }) => id === item.id || id === sound.id),
        item.id,
        CANVAS.fps,
      )
    if (former && offsetIn(before.items)) return []
    // Takes that were linked with each other by hand lie apart.
    const takes = after.items.filter(
      ({ type, linkedGroupId }) => type === 'video' && linkedGroupId === item.linkedGroupId,
    )
    if (takes.length > 1 && (!former || edit.name.startsWith('slide'))) return []
    if (!former && isSingle) return []
    const offset = former ? offsetIn(after.items) : linkedCompanionOffset(after.items, item.id, CANVAS.fps)
    // A clip made by this edit has no earlier state. Its distance is accepted if an earlier edit
    // of this film already left a pair just as far apart, for pieces and copies inherit it.
    const isKnown = !former && lags.has(lagInSource(after.items, item))
    return offset && Math.abs(offset) > 1 && !isKnown ? [`${item.id} went out of step by ${offset}`] : []
  })
}

/** Source frames by which pairs of this film lie apart: after a freeze frame, pieces and copies of them do too. */
const lags = new Set<number>()

/**
 * Counted in source frames, so that a lag is recognised after a change of speed: 10 frames at
 * speed 2 make 20. The sign is dropped, and a clip without a companion counts as 0.
 */
function lagInSource(items: readonly TimelineItem[], item: TimelineItem): number {
  const offset = linkedCompanionOffset(items, item.id, CANVAS.fps) ?? 0
  return Math.abs(Math.round(offset * (item.speed ?? 1)))
}

/**
 * Must run after findFaults, or an edit would excuse the lag it has just caused.
 */
function rememberLags({ items }: Pick<EditorSnapshot, 'items'>): void {
  for (const item of items) if (item.type === 'video') lags.add(lagInSource(items, item))
}

/**
 * Reports changes to clips that the edit had no business with. Free to change are the named clips
 * with the partners they take along, and those that marker triggers hold to a beat, with their
 * neighbours.
 */
function touchedOthers(edit: Edit, before: EditorSnapshot, after: EditorSnapshot): string[] {
  const { scope } = edit
  const isRippled = scope === 'ripple' || scope === 'ripple-alone'
  // Clips tied to a marker by a cut or accent trigger may change with any edit. The origin id also
  // finds the pieces of such a clip.
  const held = before.markers.flatMap(({ triggers = [] }) =>
    triggers.flatMap(({ kind, itemId, originId }) =>
      kind === 'cut' || kind === 'accent'
        ? before.items
            .filter((item) => item.id === itemId || (originId && item.originId === originId))
            .map(({ id }) => id)
        : [],
    ),
  )
  const cut = before.items.filter(({ id }) => held.includes(id))
  // When the edge of a held clip moves, the clip that touches it gains or loses the same frames,
  // so neighbours on both sides may change too.
  const besideCut = before.items.filter(({ trackId, from, durationInFrames }) =>
    cut.some(
      (item) => item.trackId === trackId && (item.from === from + durationInFrames || itemEnd(item) === from),
    ),
  )
  const rolled = [...held, ...besideCut.map(({ id }) => id)]
  const touched = new Set([...takenAlong(edit, before.items), ...expandToLinkGroups(before.items, rolled)])
  const afterById = new Map(after.items.map((item) => [item.id, item]))
  return before.items.flatMap((item) => {
    const now = afterById.get(item.id)
    // Stands before the exemptions, so it holds for named clips as well. It compares the objects
    // themselves: even an equal copy counts as a change.
    if (isTrackLocked(item.trackId) && now !== item) return [`${item.id} changed on its locked track`]
    if (touched.has(item.id) || scope === 'same-film' || followsItsClip(item)) return []
    if (!now) return isRippled ? [] : [`${item.id} is gone`]
    const fields = [
      'trackId',
      'durationInFrames',
      'sourceStart',
      'sourceEnd',
      'speed',
      'type',
      'linkedGroupId',
    ] as const
    // A ripple may shift and trim the others, so only speed and type are held fast; otherwise the
    // start has to stay as well.
    const checked = isRippled
      ? fields.filter((field) => field === 'speed' || field === 'type')
      : (['from', ...fields] as const)
    return checked.flatMap((field) =>
      now[field] === item[field] ? [] : [`${field} of ${item.id} went from ${item[field]} to ${now[field]}`],
    )
  })
}

function changedFilm(before: Moment, after: Moment): string[] {
  return SAMPLES.flatMap((frame) => {
    // A copy, since each match is struck off: two equal layers before need two after. What remains
    // in it was added by the edit, and what found no match was lost. The order of layers is not
    // compared.
    const now = [...after.film.get(frame)!]
    const lost = before.film.get(frame)!.filter((layer) => {
      const at = now.findIndex((other) => isSameLook(layer, other))
      if (at >= 0) now.splice(at, 1)
      return at < 0
    })
    const told = (layers: Look[]) =>
      layers.map(({ key, values }) => `${key} at ${values}`).join(', ') || 'nothing'
    return lost.length + now.length > 0 ? [`frame ${frame} showed ${told(lost)}; now ${told(now)}`] : []
  })
}

/** Source frames and pixels may be rounded. */
function isSameLook(a: Look, b: Look): boolean {
  // Equal keys mean equal types and so the same number of values. A source frame of 310 matches
  // 311 but not 311.1; the extra hundredth leaves room for floating-point error.
  return a.key === b.key && a.values.every((value, at) => Math.abs(value - b.values[at]!) <= 1.01)
}

/**
 * Drops the state of the view, which may differ after undo and redo without the document being any
 * different.
 */
function documentOf({ scrollPosition, currentFrame, snapEnabled, ...document }: EditorSnapshot) {
  return document
}

/**
 * Saves the document, loads it again and wants the same timeline back, with no repair reported on
 * the way.
 */
function faultsOfStorage(): string[] {
  const project = CurrentProjectStore.getState().currentProject!
  const timeline = serializeTimeline(assembleProjectDocument())
  const record = { ...project, schemaVersion: CURRENT_SCHEMA_VERSION, timeline } as Project
  const { project: loaded, warnings } = loadProjectDocument(
    JSON.parse(JSON.stringify(projectStorageForm(record))),
  )
  // Both sides pass through JSON, so that a field set to undefined, which a stored file cannot
  // hold, does not count as a difference.
  const wanted = JSON.parse(JSON.stringify(projectStorageForm(record).timeline))
  const faults = warnings.map(({ message }) => `loading repairs: ${message}`)
  return [...faults, ...differences(wanted, JSON.parse(JSON.stringify(loaded.timeline)), 'timeline')]
}

/** Where two documents differ; an empty list is as good as none. */
function differences(was: unknown, is: unknown, path: string): string[] {
  if (Object.is(was, is)) return []
  if (was && is && typeof was === 'object' && typeof is === 'object') {
    // Taking the keys of both sides also finds fields that only one of them has. Arrays are walked
    // by index, so a lost entry is compared as undefined.
    const keys = new Set([...Object.keys(was), ...Object.keys(is)])
    return [...keys].flatMap((key) => {
      const [a, b] = [was, is].map((record) => (record as Record<string, unknown>)[key])
      return differences(a, b, `${path}.${key}`)
    })
  }
  // Reached when at least one side is not an object. Undefined against an empty list passes, null
  // against an empty list is reported.
  const isEmpty = (value: unknown) => value === undefined || (Array.isArray(value) && value.length === 0)
  return isEmpty(was) && isEmpty(is)
    ? []
    : [`${path} went from ${JSON.stringify(was)} to ${JSON.stringify(is)}`]
}

/**
 * Gives an empty list if the film held, else the seed, the edit, its faults and the last eight
 * edits. It stops at the first fault, because later edits would build on a broken document.
 */
async function editFilm(seed: number): Promise<string[]> {
  random = seededRandom(seed)
  // Ids come from a generator of their own, so the number of ids an edit uses up does not shift
  // the choices after it, and the same seed still gives the same ids.
  const ids = seededRandom(seed + 1e6)
  const newUuid = () =>
    `id-${Math.floor(ids() * 2 ** 32).toString(36)}` as `${string}-${string}-${string}-${string}-${string}`
  vi.spyOn(crypto, 'randomUUID').mockImplementation(newUuid)
  // The clipboard would outlive the film, and a seed would then act differently depending on which
  // films ran before it.
  ClipClipboardStore.setState({ itemsClipboard: null })
  makeFilm()
  // Each third seed works inside a composition and each fifth without linked selection, so seed 15
  // has both.
  if (seed % 3 === 0) moveFilmIntoComposition()
  useTimelineStore.getState().setLinkedSelectionEnabled(seed % 5 !== 0)
  lags.clear()
  const log: string[] = []
  for (let count = 0; count < EDITS; count++) {
    // planEdit cannot pick from an empty timeline, so a film that was emptied ends here without a
    // fault.
    if (store().items.length === 0) return []
    const before = takeMoment()
    // Copied deeply, because a snapshot may share objects with the stores: a change made in place
    // would otherwise alter both sides of the comparison and go unnoticed.
    const copy = structuredClone(documentOf(before.snapshot))
    const step = nextHistoryEntry('undo')
    const edit = planEdit()
    let faults: string[] = []
    try {
      await edit.run()
      const after = takeMoment()
      // An edit counts as done if it left a new history entry. One that left none was refused and
      // must not have changed the document either.
      const isDone = nextHistoryEntry('undo') !== step
      log.push(`${isDone ? '' : '(refused) '}${edit.name}`)
      faults = isDone ? findFaults(edit, before, after) : []
      if (isDone) {
        rememberLags(after.snapshot)
        const done = structuredClone(documentOf(after.snapshot))
        // Undo has to bring back the copy from before the edit and redo the one from after it. The
        // redo also puts the film where the next round expects it.
        stepEditorHistory('undo')
        expect(documentOf(captureEditorSnapshot()), 'undone').toEqual(copy)
        stepEditorHistory('redo')
        expect(documentOf(captureEditorSnapshot()), 'redone').toEqual(done)
        faults.push(...faultsOfStorage())
      } else expect(documentOf(captureEditorSnapshot()), 'refused').toEqual(copy)
    } catch (error) {
      // Failed expectations land here as well as errors thrown by the edit itself, so both are
      // reported with their seed.
      faults.push(String((error as Error).stack).slice(0, 1500))
    }
    if (faults.length > 0)
      return [`seed ${seed}, edit ${count}: ${edit.name}`, ...faults, `after: ${log.slice(-8).join(' | ')}`]
    // About one time in twelve the edit stays undone, so the next one starts with a redo still
    // waiting.
    if (below(12) === 0) stepEditorHistory('undo')
    if (below(12) === 0) openAnotherTimeline()
  }
  return []
}

it('thousands of random edits break nothing', { timeout: 600_000 }, async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Faults of all films are gathered for one expectation at the end, so a run names each broken
  // seed and not just the first.
  const broken: string[] = []
  for (let seed = FIRST_SEED; seed < FIRST_SEED + FILMS; seed++) {
    const faults = await editFilm(seed)
    if (faults.length > 0) broken.push(faults.join('\n  '))
  }
  expect(broken.join('\n\n')).toBe('')
})
