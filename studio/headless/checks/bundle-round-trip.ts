/*
 * Imitates exporting and importing a project in memory. Items are turned into their bundled form
 * and back with a table of new media ids, then normalized and dealt out to their tracks again.
 */
import { normalizeItem } from '@/document/load/normalize-timeline'
import type { TimelineItem, Track } from '@/document/records'
import { fromBundleItems, toBundleItems } from '@/storage/library/project-bundle'
import type { MediaEntry } from '../records'

interface BundledInput {
  media?: MediaEntry[]
  tracks: Track[]
  items?: TimelineItem[]
}

/** The timeline as it is once a project bundle has carried it into another workspace, under new media ids. */
export function bundleRoundTripView<Input extends BundledInput>(input: Input): Input {
  const { media = [], tracks, items = tracks.flatMap((track) => track.items ?? []) } = input
  // `film` becomes `film-imported`, so a reference that was missed is easy to tell from a renamed
  // one.
  const newIds = Object.fromEntries(media.map(({ mediaId }) => [mediaId, `${mediaId}-imported`]))
  // An item that normalizing rejects is dropped, from the list and from its track.
  const imported = fromBundleItems(toBundleItems(items), newIds).flatMap((item) => normalizeItem(item) ?? [])
  return {
    ...input,
    media: media.map((entry) => {
      const mediaId = newIds[entry.mediaId]!
      // The id inside the metadata has to follow the entry's; an entry without metadata gets no
      // such key.
      return { ...entry, mediaId, ...(entry.metadata && { metadata: { ...entry.metadata, id: mediaId } }) }
    }),
    items: imported,
    tracks: tracks.map((track) => ({
      ...track,
      items: imported.filter(({ trackId }) => trackId === track.id),
    })),
  }
}
