import { patchItem } from '@/document/core/item-patch'
import { documentPorts } from '@/document/load/ports'
import type { ItemKeyframes, TimelineItem, Track } from '@/document/records'
import { framePorts } from './ports'

/** The address to decode from; null: it has to be asked of storage. */
export function sourceUrlOfItem(item: TimelineItem, options: { useProxy: boolean }): string | null {
  const proxy =
    options.useProxy && item.type === 'video' && item.mediaId
      ? framePorts.resolveProxyUrl(item.mediaId)
      : null
  return proxy ?? item.src ?? null
}

/** Equal for items that show one picture; a replaced file has another address. */
export function imageKeyOf(item: TimelineItem, url: string): string {
  return item.mediaId ? `${item.mediaId}@${url}` : url
}

/** Whose decoders start now: those asked for and whatever shows the same files; all, when none are asked for. */
export function splitVideosByPriority(
  items: readonly TimelineItem[],
  priorityIds: ReadonlySet<string>,
): { eager: TimelineItem[]; deferred: TimelineItem[] } {
  const sources = new Set(items.filter(({ id }) => priorityIds.has(id)).map(({ src }) => src))
  const isEager = ({ src }: TimelineItem) => priorityIds.size === 0 || sources.has(src)
  return { eager: items.filter(isEager), deferred: items.filter((item) => !isEager(item)) }
}

/** Tracks whose items have the address to draw from; media that keys switch to are opened too. */
export async function resolveTrackMedia(
  tracks: readonly Track[],
  options: { useProxy: boolean; keyframes?: readonly ItemKeyframes[] },
): Promise<Track[]> {
  const keyedIds = (options.keyframes ?? []).flatMap(({ discreteProperties = [] }) =>
    discreteProperties
      .filter(({ property }) => property === 'videoAssetId' || property === 'imageAssetId')
      .flatMap(({ keyframes }) => keyframes.map(({ value }) => String(value))),
  )
  const keyed = [...new Set(keyedIds)].filter(Boolean).map((id) => documentPorts.resolveMediaUrl(id))
  const resolved = tracks.map(async (track) => ({
    ...track,
    items: await Promise.all(track.items.map((item) => resolveItemMedia(item, options.useProxy))),
  }))
  await Promise.all(keyed)
  return Promise.all(resolved)
}

async function resolveItemMedia(item: TimelineItem, useProxy: boolean): Promise<TimelineItem> {
  if (!item.mediaId) return item
  const proxy = useProxy && item.type === 'video' ? framePorts.resolveProxyUrl(item.mediaId) : null
  const src = proxy ?? (await documentPorts.resolveMediaUrl(item.mediaId)) ?? item.src
  // A file that cannot be opened is left out, and not looked for again at each frame.
  if (!src) return patchItem(item, { mediaId: undefined, src: undefined })
  // A reversed copy of the proxy is too small for a render in full resolution.
  const isSmallCopy = !useProxy && item.reverseConformPreviewUsesProxy
  return patchItem(item, { src, ...(isSmallCopy && { reverseConformPreviewSrc: undefined }) })
}
