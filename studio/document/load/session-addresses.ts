import { patchItem } from '../core/item-patch'
import type { TimelineItem } from '../records'
import { fileNameId } from '../values/field-readers'
import { documentPorts } from './ports'

/** Addresses and what hangs on them: they hold for one session, and a file could name any place with them. */
const SESSION_FIELDS = [
  'src',
  'thumbnailUrl',
  'reverseConformSrc',
  'reverseConformPath',
  'reverseConformKey',
  'reverseConformPreviewSrc',
  'reverseConformPreviewPath',
  'reverseConformPreviewKey',
  'reverseConformPreviewUsesProxy',
  'reverseConformPreviewIsSourceLevel',
  'reverseConformPreviewSourceDuration',
  'reverseConformPreviewFps',
  'reverseConformStatus',
  'reverseConformLocalStart',
] as const satisfies readonly (keyof TimelineItem)[]

const WITHOUT_ADDRESSES = Object.fromEntries(SESSION_FIELDS.map((field) => [field, undefined]))

const MEDIUM = 'media:'

/** The item without the addresses of its own file. */
export function withoutFileAddresses(item: TimelineItem): TimelineItem {
  return SESSION_FIELDS.some((field) => field in item) ? patchItem(item, WITHOUT_ADDRESSES) : item
}

/** The item without addresses; replacement sound, which no `mediaId` names, keeps the id of its medium. */
export function withoutAddresses(item: TimelineItem): TimelineItem {
  const plain = withoutFileAddresses(item)
  return plain.audioSrc === undefined
    ? plain
    : patchItem(plain, { audioSrc: storedSoundAddress(plain.audioSrc) })
}

/** The medium that a stored sound address names; undefined for one that plays in this session alone. */
export function mediumOfStoredSound(audioSrc: unknown): string | undefined {
  return typeof audioSrc === 'string' && audioSrc.startsWith(MEDIUM)
    ? fileNameId(audioSrc.slice(MEDIUM.length))
    : undefined
}

/** An address that names no medium becomes one that nothing can open, so that a load can tell of it. */
function storedSoundAddress(address: unknown): string {
  if (typeof address !== 'string') return MEDIUM
  if (address.startsWith(MEDIUM)) return address
  const named = /(?:^|\/)media\/([^/?#]+)/.exec(address)?.[1]
  return MEDIUM + (documentPorts.getMediaIdByUrl(address) ?? fileNameId(named) ?? '')
}
