/*
 * Turns stored data of unknown shape into a timeline whose ids, tracks and references agree with
 * each other. The main timeline and each composition go through the same content step: read
 * transitions and items, give items their own ids, put them on existing tracks, then resolve
 * overlaps. Compositions are afterwards freed of cycles and get layer ids that occur nowhere else.
 * Single items can take the same path through normalizeItem. The order of these steps matters,
 * since later ones look records up by the ids that earlier ones settled, and one list of repairs
 * is passed along and added to.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import { renameInTimeline } from '../compositions/timeline-copy'
import { type ItemPatch, patchItem } from '../core/item-patch'
import { isItemType, normalizeTimelineItem } from '../core/item-rules'
import { normalizeOwnership } from '../core/ownership'
import { createTrack, DEFAULT_TRACK_HEIGHT, normalizeTrackGroups } from '../core/tracks'
import { normalizeTransition } from '../core/transition-rules'
import type {
  AudioEqSettings,
  Composition,
  CompositionCanvas,
  StoredTimeline,
  TimelineItem,
  TimelineRepair,
  Track,
  TrackKind,
} from '../records'
import { readCaptionSource } from '../records/captions'
import { normalizeMarker } from '../records/markers'
import { normalizeCamera, normalizeScene3dSettings } from '../records/scene-3d'
import { readTransition } from '../records/transitions'
import { normalizeAudioEq } from '../values/audio-eq'
import { normalizeCustomShader } from '../values/custom-shader'
import { choiceOf, listOf, readText } from '../values/field-readers'
import { type Fields, flagOr, isNumber, numberOr, textOr } from '../values/stored-fields'
import { normalizeCompositionControls } from './composition-controls'
import { normalizeGroupStyle, normalizeLight, normalizeModelItem, normalizeOcclusion } from './feature-fields'
import { readItemFields, readScene } from './item-fields'
import { normalizeKeyframeContainers } from './keyframe-fields'
import { normalizeOrganization } from './project-fields'
import { withoutAddresses } from './session-addresses'
import { canvasOf, recordsIn, type TimelineLists } from './stored-timelines'
import { removeCompositionCycles, repairTrackOverlaps } from './timeline-repairs'

/**
 * Longer texts and track names are cut at these lengths, not refused. A smaller zoom is raised to
 * the limit, so it can never reach zero.
 */
const MAX_TEXT_LENGTH = 20_000
const MAX_TRACK_NAME_LENGTH = 100
const SMALLEST_ZOOM = 0.01

/** Valid records out of whatever was stored; never throws. A plan stays as it came. */
export function normalizeTimeline(stored: unknown, repairs: TimelineRepair[] = []): StoredTimeline {
  const timeline = isRecord(stored) ? stored : {}
  const { topLevelSequenceIds, assetOrganization, plan, masterBusDb } = timeline
  const content = normalizeContent(timeline, repairs)
  // Content comes first because the items of the main timeline have first claim on their ids.
  // Layers are renamed only after the compositions are complete, so repairs noted until then name
  // layers by their earlier ids.
  const compositions = withOwnLayerIds(normalizeCompositions(timeline.compositions, repairs), content.items)
  // Only sequences may be open as tabs. Stored tab ids are reduced to one each and checked against
  // this set; it is typed as unknown because a stored list can hold anything.
  const sequences = compositions.filter(({ editorKind }) => editorKind === 'sequence')
  const sequenceIds = new Set<unknown>(sequences.map(({ id }) => id))
  // The shader reader answers null for what it cannot read, and this turns it into the undefined
  // by which a list reader leaves an entry out.
  const shaders = listOf((entry) => normalizeCustomShader(entry) ?? undefined)(timeline.shaders)
  return {
    ...content,
    ...(isNumber(masterBusDb) && { masterBusDb }),
    ...(isRecord(assetOrganization) && { assetOrganization: normalizeOrganization(assetOrganization) }),
    ...(plan !== undefined && plan !== null && { plan: plan as StoredTimeline['plan'] }),
    ...(compositions.length > 0 && { compositions }),
    ...(Array.isArray(topLevelSequenceIds) && {
      topLevelSequenceIds: [...new Set(topLevelSequenceIds)].filter((id) => sequenceIds.has(id)),
    }),
    ...(shaders && { shaders }),
    currentFrame: Math.floor(numberOr(timeline.currentFrame, 0, [0, Number.POSITIVE_INFINITY])),
    zoomLevel: numberOr(timeline.zoomLevel, 1, [SMALLEST_ZOOM, Number.POSITIVE_INFINITY]),
    scrollPosition: numberOr(timeline.scrollPosition, 0, [0, Number.POSITIVE_INFINITY]),
  }
}

/** One item as a load leaves it; null when it cannot be read. */
export function normalizeItem(stored: unknown): TimelineItem | null {
  // Start and length have no sensible default, so an item without them is refused, while a missing
  // id, track or label is filled in below.
  if (!isRecord(stored) || !isNumber(stored.from) || !isNumber(stored.durationInFrames)) return null
  if (!isItemType(stored.type)) return null
  // The type was checked just before, which is what the cast relies on; the other fields are read
  // one by one.
  const fields = readItemFields(stored) as Fields & TimelineItem
  const item = patchItem(withoutAddresses(fields), {
    id: textOr(fields.id, '') || newId(),
    trackId: textOr(fields.trackId, ''),
    label: typeof fields.label === 'string' ? fields.label : '',
    ...featurePatch(fields),
  })
  // The rules of the type run first because they may refuse the item or fill fields in; the
  // general item rules then see the completed item.
  const normalized = normalizeByType(item)
  return normalized && normalizeTimelineItem(normalized)
}

/** The features that hang on the item's own id or type. */
function featurePatch({ id, type, ownership, trackMatte, occlusion, autoOrient }: TimelineItem): ItemPatch {
  // Cameras and lights have their autoOrient cleared; for other items an unknown choice is cleared
  // as well. A matte that names its own item is also removed, since a layer cannot be its own
  // matte.
  const turns = type !== 'camera' && type !== 'light'
  return {
    ...(ownership && { ownership: normalizeOwnership(ownership) }),
    ...(trackMatte?.itemId === id && { trackMatte: undefined }),
    ...(occlusion && { occlusion: normalizeOcclusion(occlusion, id) }),
    ...(autoOrient && { autoOrient: turns ? choiceOf('off', 'path', 'camera')(autoOrient) : undefined }),
  }
}

/**
 * Null means that the item has nothing to play, as with a composition item that names no
 * composition or a graphic without a readable scene. Other types are completed with defaults and
 * stay.
 */
function normalizeByType(item: TimelineItem): TimelineItem | null {
  switch (item.type) {
    case 'text':
      return patchItem(item, { text: (item.text ?? '').slice(0, MAX_TEXT_LENGTH) })
    case 'subtitle':
      // Captions whose origin cannot be read are kept as imported ones, so their cues are not lost
      // with it.
      return {
        ...item,
        source: readCaptionSource(item.source) ?? { type: 'subtitle-import' },
        cues: item.cues ?? [],
      }
    case 'shape':
      return patchItem(item, { shapeType: item.shapeType ?? 'rectangle' })
    case 'composition':
      return item.compositionId ? item : null
    case 'graphic': {
      const scene = readScene(item.scene)
      return scene ? patchItem(item, { scene, values: item.values ?? {} }) : null
    }
    case 'lottie': {
      // These defaults fill in only what is undefined, so a stored loop of false remains false.
      const { frameRate = 30, totalFrames = 1, loop = true } = item
      return patchItem(item, { frameRate, totalFrames, loop })
    }
    case 'model':
      return normalizeModelItem(item)
    case 'camera':
      // An unreadable camera is replaced by the one that an empty record yields. The assertion
      // relies on the reader returning a camera for any record.
      return { ...item, camera: normalizeCamera(isRecord(item.camera) ? item.camera : {})! }
    case 'light':
      return { ...item, light: normalizeLight(item.light) ?? { lightType: 'spot' } }
    case 'controller': {
      // Whatever is not a group becomes the plain kind and gives up its group style.
      const isGroup = item.controllerKind === 'group'
      return patchItem(item, {
        controllerKind: isGroup ? 'group' : 'null',
        groupStyle: isGroup ? normalizeGroupStyle(item.groupStyle) : undefined,
      })
    }
    default:
      return item
  }
}

/** What the main timeline and the compositions have in common. */
function normalizeContent(
  stored: Fields,
  repairs: TimelineRepair[],
  compositionId?: string,
): TimelineLists & Pick<Composition, 'markers' | 'busAudioEq'> & { inPoint?: number; outPoint?: number } {
  // Transitions are read before the items are settled, because the overlap repair needs them to
  // tell a wanted overlap from a wrong one.
  const transitions = (listOf(readTransition)(stored.transitions) ?? []).map(normalizeTransition)
  // An unreadable item turns into an empty list here, which flatMap removes without a trace.
  const readable = recordsIn<Fields>(stored.items).flatMap((entry) => normalizeItem(entry) ?? [])
  // Ids are made unique before placing, so that each repair message names exactly one item.
  // Overlaps are looked for after placing, since strays first have to be on their final track.
  const placed = placeOnTracks(withOwnIds(readable), normalizeTracks(stored.tracks))
  const markers = listOf(normalizeMarker)(stored.markers)
  const { busAudioEq, inPoint, outPoint } = stored
  return {
    tracks: placed.tracks,
    items: repairTrackOverlaps(placed.items, transitions, repairs, compositionId),
    transitions,
    keyframes: normalizeKeyframeContainers(stored.keyframes),
    ...(markers && { markers }),
    ...(isRecord(busAudioEq) && { busAudioEq: normalizeAudioEq(busAudioEq as Partial<AudioEqSettings>) }),
    ...(isNumber(inPoint) && { inPoint: Math.max(0, Math.round(inPoint)) }),
    ...(isNumber(outPoint) && { outPoint: Math.max(0, Math.round(outPoint)) }),
  }
}

function normalizeCompositions(stored: unknown, repairs: TimelineRepair[]): Composition[] {
  // An id that is no text becomes empty here, and withOwnIds then replaces it with a new one.
  const records = recordsIn<Fields>(stored).map((record) => ({ ...record, id: textOr(record.id, '') }))
  // If two compositions share an id, the first keeps it, so clips that play this id go on playing
  // the first.
  const compositions = withOwnIds(records).map((record: Fields & { id: string }): Composition => {
    const { id, name, editorKind, agentSettings } = record
    const content = normalizeContent(record, repairs, id)
    // Controls are checked against the items that survived, so one whose layer was dropped above
    // goes with it.
    const compositionControls = normalizeCompositionControls(record.compositionControls, content.items)
    const backgroundColor = readText(record.backgroundColor)
    const scene3d = normalizeScene3dSettings(record.scene3d)
    // Rounded before the test below: a stored 0.4 becomes 0 and the field is left out.
    const startFrame = Math.round(numberOr(record.startFrame, 0, [0, Number.POSITIVE_INFINITY]))
    return {
      id,
      name: textOr(name, 'Composition'),
      editorKind: editorKind === 'composite-2d' ? 'composite-2d' : 'sequence',
      ...content,
      ...canvasOf(record),
      durationInFrames: Math.round(numberOr(record.durationInFrames, 0, [0, Number.POSITIVE_INFINITY])),
      ...(startFrame > 0 && { startFrame }),
      ...(backgroundColor && { backgroundColor }),
      ...(compositionControls && { compositionControls }),
      ...(scene3d && { scene3d }),
      ...(isRecord(agentSettings) && { agentSettings: agentSettings as CompositionCanvas }),
    }
  })
  // Cycles can run through several compositions, so they are sought only once all of them are
  // read.
  return removeCompositionCycles(compositions, repairs)
}

function normalizeTracks(stored: unknown): Track[] {
  const tracks = recordsIn<Fields>(stored).map((track, at): Track => {
    const { audioEq, parentTrackId } = track
    const kind = track.kind === 'audio' ? 'audio' : 'video'
    const color = readText(track.color)
    // The number in a default name is the place among all tracks, not among those of its kind: an
    // audio track in second place becomes A2. The items list stays empty because items live in the
    // list of the timeline.
    return {
      id: textOr(track.id, ''),
      name: textOr(track.name, `${kind === 'audio' ? 'A' : 'V'}${at + 1}`).slice(0, MAX_TRACK_NAME_LENGTH),
      kind,
      order: numberOr(track.order, at),
      height: numberOr(track.height, DEFAULT_TRACK_HEIGHT, [1, Number.POSITIVE_INFINITY]),
      locked: flagOr(track.locked, false),
      syncLock: flagOr(track.syncLock, true),
      visible: flagOr(track.visible, true),
      muted: flagOr(track.muted, false),
      solo: flagOr(track.solo, false),
      volume: numberOr(track.volume, 0),
      ...(isRecord(audioEq) && { audioEq: normalizeAudioEq(audioEq as Partial<AudioEqSettings>) }),
      ...(color && { color }),
      ...(track.shy === true && { shy: true }),
      ...(track.guide === true && { guide: true }),
      ...(track.isGroup === true && { isGroup: true, isCollapsed: flagOr(track.isCollapsed, false) }),
      ...(typeof parentTrackId === 'string' && { parentTrackId }),
      items: [],
    }
  })
  // Groups are tidied after the ids are settled, because members find their parent by id. Sorting
  // comes last, and everything after this sees the tracks by rising order.
  return normalizeTrackGroups(withOwnIds(tracks)).sort((a, b) => a.order - b.order)
}

/** Items whose track is missing get one, below all others. */
function placeOnTracks(items: TimelineItem[], tracks: Track[]): Pick<TimelineLists, 'items' | 'tracks'> {
  // Holds only the stored tracks. Tracks made below are not added, so strays are always resolved
  // through trackOfStray.
  const known = new Set(tracks.map((track) => track.id))
  if (items.every((item) => known.has(item.trackId))) return { items, tracks }
  // New tracks are pushed to a copy; the list that was passed in stays as it is.
  const all = [...tracks]
  const newTrack = (kind: TrackKind, id?: string) => {
    // One more than the highest order so far: after tracks with 0 and 2 the new one gets 3, and in
    // an empty list it gets 0. Because each new track joins the list, the next one lands below it.
    const order = all.reduce((highest, track) => Math.max(highest, track.order), -1) + 1
    const track = { ...createTrack({ tracks: all, kind, order }), ...(id && { id }) }
    all.push(track)
    return track.id
  }
  const trackOfStray = new Map<string, string>()
  const placed = items.map((item) => {
    if (known.has(item.trackId)) return item
    const kind = item.type === 'audio' ? 'audio' : 'video'
    // Items that name the same missing track stay together, and those that name none share one
    // track for each kind. Two clips on the unknown track gone thus meet on one new track, which
    // also takes over that id; the first of them decides its kind.
    const key = item.trackId || kind
    const trackId = trackOfStray.get(key) ?? newTrack(kind, item.trackId)
    trackOfStray.set(key, trackId)
    return patchItem(item, { trackId })
  })
  return { items: placed, tracks: all }
}

/** The first record keeps an id that several bear. */
function withOwnIds<T extends { id: string }>(records: T[]): T[] {
  // All ids are known before the first is replaced, so a new one cannot hit a record further on:
  // of twin, twin and twin-2 the second becomes twin-3. Records that keep their id are returned as
  // the same object.
  const spareId = spareIds(new Set(records.map(({ id }) => id)))
  const taken = new Set<string>()
  return records.map((record) => {
    const id = record.id && taken.has(record.id) ? spareId(record.id) : record.id || newId()
    taken.add(id)
    return id === record.id ? record : { ...record, id }
  })
}

/** Keys, players and pictures are found by the layer alone, wherever it plays: the first keeps an id here, too. */
function withOwnLayerIds(compositions: Composition[], mainItems: readonly TimelineItem[]): Composition[] {
  // Starts with the ids of the main timeline, so a composition's layer gives way to a main item,
  // and a later composition to an earlier one.
  const taken = new Set(mainItems.map(({ id }) => id))
  const spareId = spareIds(
    new Set([...taken, ...compositions.flatMap(({ items }) => items.map(({ id }) => id))]),
  )
  return compositions.map((composition) => {
    // One map for each composition, since the same id may need a different replacement in the
    // next. Within a composition the ids are already unique, so an entry cannot be overwritten.
    const renamed = new Map<string, string>()
    for (const { id } of composition.items) {
      if (taken.has(id)) renamed.set(id, spareId(id))
      else taken.add(id)
    }
    if (renamed.size === 0) return composition
    // Renaming works on all the lists that can refer to a layer, so absent ones are passed as
    // empty.
    const { transitions = [], keyframes = [], markers = [] } = composition
    return {
      ...composition,
      ...renameInTimeline({ ...composition, transitions, keyframes, markers }, renamed),
    }
  })
}

/** The same at each load, so that an id which somebody read in a file still names its record in the next one. */
function spareIds(known: ReadonlySet<string>): (id: string) => string {
  // Remembers the next number for each id. Many copies of one id therefore do not search from 2
  // again each time, and no number is given out twice.
  const numbers = new Map<string, number>()
  return (id) => {
    let number = numbers.get(id) ?? 2
    // Skips suffixes already in use: with title-2 known, the first spare id for title is title-3,
    // and the next search begins at 4.
    while (known.has(`${id}-${number}`)) number++
    numbers.set(id, number + 1)
    return `${id}-${number}`
  }
}
