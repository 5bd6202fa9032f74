/*
 * Converts between the open document and the record that is stored, and finds the media a record
 * uses. `serializeTimeline` builds the stored timeline from the document and leaves out what is
 * empty; `projectStorageForm` takes session addresses out of a record, and `loadStoredProject`
 * does so again before it puts shared lists back. Both of these go through `withItems`, which
 * reaches the items of the main timeline and of the compositions. Inputs are not changed: a result
 * is a new object or, where nothing had to be done, the same one.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type {
  Composition,
  ItemKeyframes,
  Keyframe,
  Project,
  ProjectDocument,
  Scene3DSettings,
  StoredTimeline,
  TimelineItem,
  Track,
} from '../records'
import { fileNameId } from '../values/field-readers'
import type { Fields } from '../values/stored-fields'
import { mediumOfStoredSound, withoutAddresses } from './session-addresses'
import { putListsBack, type SharedLists, withoutLists } from './shared-lists'
import { recordsIn } from './stored-timelines'

/**
 * Discrete lanes whose keyframe values are media ids.
 */
const MEDIA_LANES = new Set(['imageAssetId', 'videoAssetId'])

/** The record as it is written: without the addresses that hold for this session alone. */
export function projectStorageForm(project: Project): Project {
  // Lists such as caption cues stay inside their items here; this step deals with addresses alone.
  return withItems(project, withoutAddresses)
}

/** The stored record with its shared lists back in their items; harmless when done twice. */
export function loadStoredProject(record: Project): Project {
  // Taken from the record before anything is changed, because the items hold mere places in these
  // tables. A record without a timeline has no tables.
  const lists: SharedLists = record.timeline ?? {}
  // Addresses go on loading as well, since a file may hold some whatever wrote it. A caption whose
  // cues are stored as 2 then gets the third list of `transcriptCues`.
  const loaded = withItems(record, (item) => putListsBack(withoutAddresses(item), lists))
  // The tables may go once the items hold the lists themselves. On a second run there are none,
  // and the items pass through with their lists.
  if (!loaded.timeline || (!lists.transcriptCues && !lists.voicedRanges)) return loaded
  return { ...loaded, timeline: withoutLists(loaded.timeline) }
}

/** What a project holds under `timeline`. */
export function serializeTimeline(document: ProjectDocument): StoredTimeline {
  const { rootTimeline, compositions, markers, inPoint, outPoint, busAudioEq, assetOrganization } = document
  const { items, tracks, transitions, keyframes } = rootTimeline
  const { shaders, topLevelSequenceIds, masterBusDb } = document
  // A plan that was read wins. One that could not be read is written back untouched, so that a
  // save does not lose it; the cast merely satisfies the type.
  const plan = document.plan ?? (document.unreadablePlan as ProjectDocument['plan'])
  // The tests differ for a reason: in and out points are compared with null because frame 0 is a
  // valid point, while `masterBusDb` is left out at 0, so its absence stands for 0.
  return {
    tracks: tracks.map(withoutTrackItems),
    items,
    ...(keyframes.length > 0 && { keyframes: keyframes.map(serializeItemKeyframes) }),
    ...(transitions.length > 0 && { transitions }),
    ...(markers.length > 0 && { markers }),
    ...(inPoint !== null && { inPoint }),
    ...(outPoint !== null && { outPoint }),
    ...(busAudioEq && { busAudioEq }),
    ...(masterBusDb !== 0 && { masterBusDb }),
    ...(assetOrganization && { assetOrganization }),
    ...(plan !== undefined && { plan }),
    ...(compositions.length > 0 && { compositions: serializeCompositions(compositions) }),
    ...(topLevelSequenceIds.length > 0 && { topLevelSequenceIds }),
    ...(shaders.length > 0 && { shaders }),
    currentFrame: document.currentFrame,
    zoomLevel: document.zoomLevel,
    scrollPosition: document.scrollPosition,
  }
}

/** Undefined when there are none. */
function serializeCompositions(compositions: readonly Composition[]): Composition[] | undefined {
  if (compositions.length === 0) return undefined
  return compositions.map((composition) => {
    // These fields are taken out of `rest` so that an empty one cannot slip back in with the
    // spread; each returns below if it holds something.
    const { transitions, keyframes, markers, inPoint, outPoint, backgroundColor, busAudioEq, ...rest } =
      composition
    // An empty list gives 0 in these conditions and a missing one undefined, and spreading either
    // adds no field. `editorKind` and `tracks` come after `rest` because they replace what it
    // holds.
    return {
      ...rest,
      editorKind: composition.editorKind ?? 'sequence',
      tracks: composition.tracks.map(withoutTrackItems),
      ...(transitions?.length && { transitions }),
      ...(keyframes?.length && { keyframes }),
      ...(markers?.length && { markers }),
      ...(backgroundColor && { backgroundColor }),
      ...(busAudioEq && { busAudioEq }),
      ...(typeof inPoint === 'number' && { inPoint }),
      ...(typeof outPoint === 'number' && { outPoint }),
    }
  })
}

/**
 * Plain properties are rebuilt from named fields, so other fields on them or on their keyframes
 * are not stored. The vector, discrete and separated lanes are handed on as they are, or left out
 * when empty.
 */
function serializeItemKeyframes(container: ItemKeyframes): ItemKeyframes {
  const { properties, vectorProperties, discreteProperties, separatedVectorProperties, ...rest } = container
  return {
    ...rest,
    properties: properties.map(({ property, colorInterpolation, keyframes }) => ({
      property,
      ...(colorInterpolation && { colorInterpolation }),
      keyframes: keyframes.map(serializeKeyframe),
    })),
    ...(vectorProperties?.length && { vectorProperties }),
    ...(discreteProperties?.length && { discreteProperties }),
    ...(separatedVectorProperties?.length && { separatedVectorProperties }),
  }
}

/** The media that a project's items use, compositions included, each once. */
export function projectMediaIds({ timeline, metadata }: Project): string[] {
  return timeline ? timelineMediaIds(timeline, metadata?.scene3d) : []
}

/**
 * Ids come in the order of first use, main timeline first, because a `Set` keeps the order of
 * insertion. The argument may be a raw record, so its lists are read as unknown values.
 */
export function timelineMediaIds(
  timeline: Pick<StoredTimeline, 'items' | 'keyframes' | 'compositions'>,
  scene3d?: Scene3DSettings,
): string[] {
  const ids = new Set<string>()
  const add = (value: unknown) => {
    // Candidates that are missing or do not qualify as a file name end here, so the callers need
    // not check them.
    const id = fileNameId(value)
    if (id) ids.add(id)
  }
  // The scene settings come separately, as those of the main timeline lie in the project's
  // metadata and those of a composition on the composition itself.
  const addTimeline = (lists: TimelineLists, settings: Scene3DSettings | undefined) => {
    for (const item of recordsIn<TimelineItem>(lists.items)) mediaOfItem(item).forEach(add)
    for (const container of recordsIn<Fields>(lists.keyframes)) {
      for (const lane of recordsIn<Fields>(container.discreteProperties)) {
        // Other discrete lanes hold values that are no media ids and must not be collected.
        if (MEDIA_LANES.has(String(lane.property))) {
          for (const key of recordsIn<Fields>(lane.keyframes)) add(key.value)
        }
      }
    }
    const source = settings?.environment?.source
    // Other kinds of environment source name no medium of the project.
    if (source?.kind === 'asset') add(source.mediaId)
  }
  addTimeline(timeline, scene3d)
  for (const composition of recordsIn<Composition>(timeline.compositions)) {
    addTimeline(composition, composition.scene3d)
  }
  return [...ids]
}

type TimelineLists = { items?: unknown; keyframes?: unknown }

/**
 * Answers raw candidates, undefined among them; `add` sorts them out. A new field that names a
 * medium has to be listed here, or `projectMediaIds` will not report it.
 */
function mediaOfItem(item: TimelineItem): unknown[] {
  const { source, model, light, scene } = item
  // The entry for `model.surface` may be undefined, hence the optional access when the textures
  // are read.
  const surfaces = [model?.surface, ...Object.values(model?.materials ?? {})]
  return [
    item.mediaId,
    mediumOfStoredSound(item.audioSrc),
    isRecord(source) ? (source as { mediaId?: unknown }).mediaId : undefined,
    light?.environment?.assetId,
    ...surfaces.map((surface) => surface?.textureMediaId),
    ...(Array.isArray(scene?.assetIds) ? scene.assetIds : []),
  ]
}

/** Every item of the main timeline and of the compositions changed; the record itself stays. */
export function withItems<Stored extends Pick<Project, 'timeline'>>(
  project: Stored,
  change: (item: TimelineItem) => TimelineItem,
): Stored {
  const { timeline } = project
  // Without a proper timeline the project comes back as the same object.
  if (!isRecord(timeline)) return project
  // Stored data may be malformed: a list that is no array, or an entry that is no record, is
  // passed on unchanged instead of reaching `change`.
  const changeItems = (items: unknown) =>
    Array.isArray(items) ? items.map((item: TimelineItem) => (isRecord(item) ? change(item) : item)) : items
  const compositions: unknown = timeline.compositions
  return {
    ...project,
    timeline: {
      ...(timeline as StoredTimeline),
      items: changeItems(timeline.items) as TimelineItem[],
      ...(Array.isArray(compositions) && {
        compositions: compositions.map((composition: unknown) =>
          isRecord(composition) ? { ...composition, items: changeItems(composition.items) } : composition,
        ) as Composition[],
      }),
    },
  }
}

/**
 * Items are stored in the timeline's own list, so a track is written with an empty one. A track
 * that is empty already is returned as the same object.
 */
function withoutTrackItems(track: Track): Track {
  return track.items?.length === 0 ? track : { ...track, items: [] }
}

/**
 * Copies named fields only, so a new keyframe field is lost on saving until it is added both here
 * and to the result.
 */
function serializeKeyframe({
  id,
  frame,
  value,
  easing,
  easingConfig,
  temporalEase,
  source,
}: Keyframe): Keyframe {
  return {
    id,
    frame,
    value,
    easing,
    ...(easingConfig && { easingConfig }),
    ...(temporalEase && { temporalEase }),
    ...(source && { source: { ...source } }),
  }
}
