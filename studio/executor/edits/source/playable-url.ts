/*
 * Gives the address at which an asset can be played, or refuses with the file's name when none is
 * found.
 */
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid } from '../../core/errors'

export async function playableUrl({ id, fileName }: MediaMetadata): Promise<string> {
  return (
    (await resolveMediaUrl(id)) ??
    refuseInvalid(`${outsideText(fileName)} is missing. Relink it before you place it.`)
  )
}
