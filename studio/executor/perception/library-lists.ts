/*
 * Answers two read calls about the project library: a filtered page of assets, and a summary of
 * folders and tags. Both first make sure that the media store and the organization store hold the
 * same project, then join files and placements by asset id. The files come from the first store,
 * their folders and labels from the second.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { AssetPlacement } from '@/document/records'
import { filterAndSortAssets, folderPath } from '@/storage/library/asset-organization'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { cachedDescriptionCount } from '@/storage/workspace/visual-captions'
import { refuseInvalid } from '../core/errors'
import type { ToolResult } from '../records'
import { pageOf } from './list-page'

const MAX_NAME = 300
const MAX_ASSET_TAGS = 40
/**
 * Limits the tag list of the whole project; tagCount still tells the full number.
 */
const MAX_TAGS = 200

const OBSERVATION_READ =
  'quobrix media observations and quobrix media search tell what is known of them already: ask these before you look at pictures or analyse anew.'

export async function listAssets({ args }: ToolCall<'list_assets'>): Promise<ToolResult> {
  // Paging is split off, so the remaining arguments can be passed on as filters.
  const { offset, limit, ...filters } = args
  const organization = readyOrganization('Wait for this project library to finish loading.')
  const { folderId } = filters
  // An unknown folder is refused, so that it can't be mistaken for an empty one.
  if (folderId && !organization.folders.some(({ id }) => id === folderId)) {
    refuseInvalid('The requested folder no longer exists.')
  }
  const { mediaItems, currentProjectId } = MediaLibraryStore.getState()
  // If the library holds another project than the open one, the answer is an empty list with a
  // total of 0, not a refusal.
  const isOpen = currentProjectId === CurrentProjectStore.getState().currentProject?.id
  const found = isOpen ? filterAndSortAssets(mediaItems, organization, filters) : []
  const { page, total, nextOffset } = pageOf(found, { offset, limit })
  const placementById = new Map(organization.assets.map((placement) => [placement.assetId, placement]))
  return {
    summary: `${total} matching project assets.`,
    data: {
      assets: page.map((asset) => describeAsset(asset, placementById.get(asset.id))),
      total,
      nextOffset,
      observationRead: OBSERVATION_READ,
    },
  }
}

export async function readAssetOrganization(): Promise<ToolResult> {
  const organization = readyOrganization('Wait for the project library to load.')
  const { mediaItems, mediaById } = MediaLibraryStore.getState()
  // Placements whose asset has left the library are dropped first; otherwise they would raise the
  // folder and tag counts and lower unfiledCount.
  const placements = organization.assets.filter(({ assetId }) => mediaById[assetId])
  const tagCounts = new Map<string, number>()
  // Only tags from placements are counted here, while a single asset's description also includes
  // the tags stored on the file.
  for (const tag of placements.flatMap(({ tags }) => tags)) tagCounts.set(tag, (tagCounts.get(tag) ?? 0) + 1)
  // assetCount covers assets directly in the folder, not those in its subfolders.
  const folders = organization.folders.map((folder) => ({
    ...folder,
    path: folderPath(organization, folder.id),
    assetCount: placements.filter(({ folderId }) => folderId === folder.id).length,
  }))
  // Assets without a placement count as unfiled too: 10 items of which 4 have a folder leave 6.
  // The tags keep the order in which they were first met, so the cut doesn't favour frequent ones.
  return {
    summary: `${folders.length} project folders; ${tagCounts.size} tags.`,
    data: {
      folders,
      tags: Array.from(tagCounts, ([name, count]) => ({ name, count })).slice(0, MAX_TAGS),
      tagCount: tagCounts.size,
      tagsTruncated: tagCounts.size > MAX_TAGS,
      unfiledCount: mediaItems.length - placements.filter(({ folderId }) => folderId).length,
      kind: 'project-library',
      physicalFilesMoved: false,
    },
  }
}

/** While a project opens, library and folders may belong to two projects. */
function readyOrganization(refusal: string) {
  const { projectId, organization } = AssetOrganizationStore.getState()
  const { currentProjectId, isLoading } = MediaLibraryStore.getState()
  // Ids are compared as well as the loading flag, because the two stores can hold different
  // projects even when nothing is loading.
  return isLoading || projectId !== currentProjectId ? refuseInvalid(refusal) : organization
}

function describeAsset(asset: MediaMetadata, placement: AssetPlacement | undefined) {
  const { id, mimeType, duration, width, height } = asset
  const { brokenMediaIds, transcriptStatus } = MediaLibraryStore.getState()
  // The shortened file name also serves as the label when the placement has none.
  const fileName = cutText(asset.fileName, MAX_NAME)
  return {
    id,
    label: placement?.label ?? fileName,
    fileName,
    folderId: placement?.folderId ?? null,
    tags: [...new Set([...asset.tags, ...(placement?.tags ?? [])])].slice(0, MAX_ASSET_TAGS),
    mimeType,
    durationSeconds: duration,
    width,
    height,
    unavailable: brokenMediaIds.includes(id),
    transcriptStatus: transcriptStatus[id] ?? 'unknown',
    cachedVisualObservationCount: cachedDescriptionCount(asset),
  }
}
