/*
 * Holds the panel's folder and tag filters in a small store and turns the document's organization
 * and the library's media into the choices a menu can offer. A stored filter may outlive what it
 * names, so the hook looks it up in the current choices on render; readers should take the folder
 * and tag from there, not the raw ids. Edits go the other way: organize computes a new
 * organization from the current one and hands it on to be stored.
 */
import { useMemo } from 'react'
import { compareNames } from '@/base/names'
import { createStore } from '@/base/store'
import { useStore } from '@/base/use-store'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import type { AssetOrganization } from '@/document/records'
import {
  applyOrganizationOperations,
  folderPath,
  type LibraryOperation,
  setAssetOrganization,
} from '@/storage/library/asset-organization'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'

interface LibraryOrganizationState {
  folderFilter: string | null
  tagFilter: string | null
  setFolderFilter(id: string | null): void
  setTagFilter(tag: string | null): void
  /** One undo step; throws the reason of a refusal. */
  organize(operations: readonly LibraryOperation[]): void
}

/** Which folder and tag of the library the panel shows. */
export const LibraryOrganizationView = createStore<LibraryOrganizationState>((set) => ({
  folderFilter: null,
  tagFilter: null,
  setFolderFilter: (folderFilter) => set({ folderFilter }),
  setTagFilter: (tagFilter) => set({ tagFilter }),
  organize(operations) {
    const { organization } = AssetOrganizationStore.getState()
    const mediaIds = MediaLibraryStore.getState().mediaItems.map(({ id }) => id)
    // The new organization is computed first, so when the operations are refused with a throw,
    // nothing is handed on to be stored.
    setAssetOrganization(applyOrganizationOperations(organization, operations, mediaIds))
  },
}))

/** The choice of folders and tags, and the chosen ones; one that is gone, or another project's, is not chosen. */
export function useLibraryOrganization() {
  const { folderFilter, tagFilter } = useStore(LibraryOrganizationView, (state) => state)
  const organization = useStore(AssetOrganizationStore, (state) => state.organization)
  const mediaItems = useStore(MediaLibraryStore, (state) => state.mediaItems)
  const folders = useMemo(() => folderChoices(organization), [organization])
  const tags = useMemo(() => tagsOf(mediaItems, organization), [mediaItems, organization])
  return {
    organization,
    folders,
    tags,
    folder: folders.find(({ id }) => id === folderFilter),
    tag: tags.find((tag) => tag === tagFilter),
  }
}

/** Each after the one that it lies in. */
function folderChoices(organization: AssetOrganization): { id: string; label: string }[] {
  // The map makes a new array, so the sort leaves the order of the organization's own folders
  // alone.
  return organization.folders
    .map(({ id }) => ({ id, label: folderPath(organization, id).join(' / ') }))
    .sort((one, other) => compareNames(one.label, other.label))
}

/**
 * Joins the tags from the organization with those of the medium's own record and drops duplicates:
 * ['b', 'a'] there and ['a'] here give 'a' and 'b'. Tags of assets that are not among the media
 * are left out.
 */
function tagsOf(media: readonly MediaMetadata[], organization: AssetOrganization): string[] {
  const tagsById = new Map(organization.assets.map(({ assetId, tags }) => [assetId, tags]))
  const tags = media.flatMap((entry) => [...(tagsById.get(entry.id) ?? []), ...entry.tags])
  return [...new Set(tags)].sort(compareNames)
}
