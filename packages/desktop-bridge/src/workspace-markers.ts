/*
 * Guards for data of unknown shape that decide whether a marker belongs to an account container or
 * to the personal workspace of one given account. Each reads the value as a partial manifest and
 * narrows its type only when the checked fields match, so parsed data can be passed in as it is.
 */
import type { AccountContainerManifest, AccountOwner, PersonalWorkspaceManifest } from './native-storage'

/** In the folder that the person picked. Below it lies `accounts` with a workspace for each account key. */
export const CONTAINER_FOLDER = 'Quobrix Studio'
export const CONTAINER_MARKER = '.quobrix-studio-container.json'
export const WORKSPACE_MARKER = '.quobrix-studio-workspace.json'

/**
 * Checks the 8-4-4-4-12 grouping of hexadecimal digits in either case, not the version or variant
 * of a UUID.
 */
const WORKSPACE_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i

export function isWorkspaceId(value: unknown): value is string {
  return typeof value === 'string' && WORKSPACE_ID.test(value)
}

export function isContainerManifest(value: unknown): value is AccountContainerManifest {
  // `?.` on the first field turns null and undefined into false; once `kind` has matched, the
  // value is known to exist and the next field is read plainly.
  const marker = value as Partial<AccountContainerManifest> | null | undefined
  return marker?.kind === 'quobrix-studio-account-container' && marker.version === 1
}

/** Whether the marker is whole and names this account. */
export function isWorkspaceManifestOf(
  value: unknown,
  { userId, realm, key }: AccountOwner,
): value is PersonalWorkspaceManifest {
  const marker = value as Partial<PersonalWorkspaceManifest> | null | undefined
  return (
    marker?.kind === 'quobrix-studio-personal-workspace' &&
    marker.version === 1 &&
    marker.schemaVersion === '2.0' &&
    isWorkspaceId(marker.workspaceId) &&
    typeof marker.name === 'string' &&
    marker.name.trim() !== '' &&
    Number.isFinite(marker.createdAt) &&
    marker.owner?.userId === userId &&
    marker.owner.realm === realm &&
    marker.owner.key === key
  )
}
