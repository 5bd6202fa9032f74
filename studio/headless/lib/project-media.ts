import { compositionsPlayedBy } from '@/document/compositions/composition-rules'
import { mediumOfStoredSound } from '@/document/load/session-addresses'
import { recordsIn } from '@/document/load/stored-timelines'
import type {
  Composition,
  ItemKeyframes,
  ItemType,
  Project,
  Scene3DSettings,
  TimelineItem,
  Track,
  Transition,
} from '@/document/records'
import { fileNameId } from '@/document/values/field-readers'
import { itemsShownBetween } from '@/media/export/export-composition'
import { CliError } from './cli-error'

/** Frames of the main timeline, the end exclusive; what is left out has no limit. */
export interface OpenFrameRange {
  inFrame?: number | null
  outFrame?: number | null
}

/** A timeline as it is stored, without entries that are no records. */
interface StoredLists {
  /** Only of a composition. */
  id?: string
  tracks: Track[]
  items: TimelineItem[]
  transitions: Transition[]
  keyframes: ItemKeyframes[]
  scene3d?: Scene3DSettings
}

/** Others may name a medium too, such as captions the one they were heard in, but don't show it. */
const SHOWS_ITS_MEDIUM: ReadonlySet<ItemType> = new Set(['video', 'audio', 'image', 'lottie', 'model'])
const MEDIA_LANES = new Set(['imageAssetId', 'videoAssetId'])

/** The main timeline, then the compositions. */
export function storedTimelines({ timeline, metadata }: Project): StoredLists[] {
  if (!timeline) return []
  const main = { ...timeline, scene3d: metadata?.scene3d }
  return [main, ...recordsIn<Composition>(timeline.compositions)].map((stored) => ({
    ...stored,
    tracks: recordsIn(stored.tracks),
    items: recordsIn(stored.items),
    transitions: recordsIn(stored.transitions),
    keyframes: recordsIn(stored.keyframes),
  }))
}

/** The media that a render needs, each once. Within a range, compositions count whole or not at all. */
export function collectMediaIds(project: Project, range?: OpenFrameRange): string[] {
  const [main, ...compositions] = storedTimelines(project)
  if (!main) return []
  const compositionById = new Map(compositions.map((composition) => [composition.id, composition]))
  const items = range ? itemsInRange(main, range) : main.items
  // Timelines that are added on the way are visited too.
  const played = new Set<StoredLists>([{ ...main, items }])
  const ids = new Set<string>()
  for (const timeline of played) {
    for (const id of mediaOfTimeline(timeline)) ids.add(id)
    for (const id of compositionsOf(timeline)) {
      const composition = compositionById.get(id)
      if (composition) played.add(composition)
    }
  }
  return [...ids]
}

/** The media that keys of a clip's source lanes name, by item id. */
function keyedMediaByItem({ keyframes }: Pick<StoredLists, 'keyframes'>): Map<string, string[]> {
  const mediaByItem = new Map<string, string[]>()
  for (const { itemId, discreteProperties = [] } of keyframes) {
    const lanes = discreteProperties.filter(({ property }) => MEDIA_LANES.has(property))
    const ids = lanes.flatMap((lane) => lane.keyframes.map(({ value }) => value)).filter(isId)
    mediaByItem.set(itemId, [...(mediaByItem.get(itemId) ?? []), ...ids])
  }
  return mediaByItem
}

function mediaOfTimeline(timeline: StoredLists): string[] {
  const keyedMedia = keyedMediaByItem(timeline)
  const environment = timeline.scene3d?.environment?.source
  return [
    ...timeline.items.flatMap((item) => {
      const mediaId = shownMedium(item)
      const clipMedia = mediaId ? [mediaId, ...(keyedMedia.get(item.id) ?? [])] : []
      const ids = [...clipMedia, ...furtherMedia(item)]
      const unknown = ids.find((id) => !fileNameId(id))
      if (unknown === undefined) return ids
      const message = `The layer "${item.label || item.id}" names ${JSON.stringify(unknown)} as its medium, which is no id of one.`
      throw new CliError('invalid_input', message)
    }),
    ...(environment?.kind === 'asset' ? [environment.mediaId] : []),
  ]
}

function shownMedium(item: TimelineItem): string | undefined {
  if (!SHOWS_ITS_MEDIUM.has(item.type)) return undefined
  const model = item.type === 'model' && item.source?.kind === 'gltf' ? item.source.mediaId : undefined
  return item.mediaId ?? model
}

/** Replacement sound, and what lights a 3D scene or covers a model. */
function furtherMedia({ audioSrc, light, model }: TimelineItem): string[] {
  const surfaces = [model?.surface, ...Object.values(model?.materials ?? {})]
  const textures = surfaces.map((surface) => surface?.textureMediaId)
  return [mediumOfStoredSound(audioSrc), light?.environment?.assetId, ...textures].filter(isId)
}

function compositionsOf({ items, transitions }: StoredLists): string[] {
  const itemIds = new Set(items.map(({ id }) => id))
  const joining = transitions.filter(
    ({ leftClipId, rightClipId }) => itemIds.has(leftClipId) || itemIds.has(rightClipId),
  )
  return [...compositionsPlayedBy(items), ...joining.map(({ compositionId }) => compositionId)].filter(isId)
}

function itemsInRange({ items, transitions }: StoredLists, { inFrame, outFrame }: OpenFrameRange) {
  return itemsShownBetween(items, transitions, inFrame ?? 0, outFrame ?? Number.POSITIVE_INFINITY)
}

function isId(value: unknown): value is string {
  return typeof value === 'string'
}
