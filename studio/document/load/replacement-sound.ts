/*
 * Swaps the stored replacement sound of clips for addresses that play in this session. It goes
 * through the timelines twice, because addresses are resolved asynchronously between collecting
 * the sounds and writing them back.
 */
import { patchItem } from '../core/item-patch'
import type { Project } from '../records'
import { documentPorts, type ProjectMedia } from './ports'
import { mediumOfStoredSound } from './session-addresses'
import { changeTimelines } from './stored-timelines'

/** Replacement sound with addresses of this session; `lost` names the clips whose sound is not in the library. */
export async function restoreReplacementSound(
  project: Project,
  media: readonly ProjectMedia[],
): Promise<{ project: Project; lost: string[] }> {
  const stored = new Set<string>()
  // Used only to visit the items: the empty change and the result are of no use here.
  changeTimelines(project, ({ items }) => {
    for (const { audioSrc } of items) if (audioSrc) stored.add(audioSrc)
    return {}
  })
  if (stored.size === 0) return { project, lost: [] }

  const library = new Set(media.map(({ id }) => id))
  const addresses = new Map<string, string>()
  for (const audioSrc of stored) {
    const mediaId = mediumOfStoredSound(audioSrc)
    if (!mediaId || !library.has(mediaId)) continue
    // A medium that is in the library but cannot be opened keeps its stored value and is not lost.
    addresses.set(audioSrc, (await documentPorts.resolveMediaUrl(mediaId)) ?? audioSrc)
  }
  const lost: string[] = []
  const restored = changeTimelines(project, ({ items }) => ({
    items: items.map((item) => {
      if (!item.audioSrc) return item
      const audioSrc = addresses.get(item.audioSrc)
      if (!audioSrc) lost.push(item.id)
      // For a lost sound this is undefined, so the clip no longer names one.
      return patchItem(item, { audioSrc })
    }),
  }))
  return { project: restored, lost }
}
