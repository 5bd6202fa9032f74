import type { TimelineItem } from '@/document/records'
import { audioPorts } from '../ports'

/** Where an item's sound is read from: exports give their items addresses, stills and the page's stores don't. */
export async function soundAddressOf({ audioSrc, src, mediaId }: TimelineItem): Promise<string | undefined> {
  return audioSrc || src || (mediaId && (await audioPorts.resolveMediaUrls([mediaId]))[mediaId]) || undefined
}
