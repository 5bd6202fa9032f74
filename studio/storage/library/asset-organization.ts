/*
 * Turns library operations into a new asset organization, checks it, and puts it into the store as
 * one undoable step. Operations run in order on immutable values: folders and placements are
 * rebuilt, then the final result is validated as a whole. An unchanged result keeps its object
 * identity, which the store update and the dirty mark rely on. Filtering joins the same
 * organization with the media records and remembers its latest answer.
 */
import { newId } from '@/base/ids'
import { firstOf } from '@/base/known-entries'
import { compareNames, foldText, isSameName, nameKey } from '@/base/names'
import { newReason, TextError } from '@/base/text-error'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { reviseAssetOrganization, runHistoryCommand } from '@/document/core/history'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { AssetFolder, AssetOrganization, AssetPlacement } from '@/document/records'
import type { MediaMetadata } from '../records'
import { kindOfMimeType } from './media-types'

/**
 * Folders are addressed by id, except where a path of names may create them. Null for a folder
 * path unfiles, for a parent moves to the top level, and for a label clears it.
 */
export type LibraryOperation =
  | { type: 'create_folder'; path: string[] }
  | { type: 'rename_folder'; folderId: string; name: string }
  | { type: 'move_folder'; folderId: string; parentId: string | null }
  | { type: 'delete_folder'; folderId: string }
  | { type: 'assign_assets'; assetIds: string[]; folderPath: string[] | null }
  | { type: 'label_asset'; assetId: string; label: string | null }
  | { type: 'tag_assets'; assetIds: string[]; add: string[]; remove: string[] }

export interface AssetFilters {
  query?: string
  /** Null means unfiled. */
  folderId?: string | null
  /**
   * Unlike the folder, null here means no filter.
   */
  tag?: string | null
}

export type AssetSort = 'name' | 'date' | 'size'

/**
 * Counted after trimming.
 */
const MAX_NAME_LENGTH = 80
/**
 * The folder itself counts: eight levels pass, a ninth is refused.
 */
const MAX_FOLDER_DEPTH = 8

/** `next` is `before` itself when nothing changes; throws the reason of a refusal. */
export function applyOrganizationOperations(
  organization: AssetOrganization,
  operations: readonly LibraryOperation[],
  mediaIds: readonly string[],
): { before: AssetOrganization; next: AssetOrganization } {
  const known = new Set(mediaIds)
  // Each operation sees the result of the one before. The input is not modified, so a refusal
  // halfway leaves nothing half done.
  const next = operations.reduce(
    (current, operation) => applyOperation(current, operation, known),
    organization,
  )
  // Compared by content, because an operation may build fresh objects with equal values, such as
  // adding a tag that is already there.
  if (JSON.stringify(next) === JSON.stringify(organization))
    return { before: organization, next: organization }
  // Just the end result has to be valid. Two sibling folders can therefore swap names in one
  // batch, although both carry the same name after the first rename.
  validateAssetOrganization(next)
  return { before: organization, next }
}

/** One undo step, saved with the project. */
export function setAssetOrganization({
  before,
  next,
}: {
  before: AssetOrganization
  /**
   * Replaces the stored organization whole, so it must be derived from the one now in the store,
   * or changes made in between are lost.
   */
  next: AssetOrganization
}): void {
  if (before === next) return
  runHistoryCommand('ORGANIZE_ASSETS', () => AssetOrganizationStore.setState({ organization: next }))
}

/** Drops the entries of deleted assets, which no undo brings back either. */
export function discardDeletedAssetOrganization(projectId: string, mediaIds: readonly string[]): void {
  const { projectId: organizedId, organization } = AssetOrganizationStore.getState()
  if (organizedId !== projectId) return
  const deleted = new Set(mediaIds)
  // Runs on the organizations that the history holds as well as the present one. Handing back the
  // same object marks one that did not contain a deleted asset.
  reviseAssetOrganization((held) => {
    const assets = held.assets.filter(({ assetId }) => !deleted.has(assetId))
    return assets.length === held.assets.length ? held : { ...held, assets }
  })
  // If just an undo step mentioned the asset, the present organization is still the same object
  // and there is nothing new to save.
  if (AssetOrganizationStore.getState().organization !== organization) {
    useTimelineStore.getState().markDirty()
  }
}

/** Throws on the first fault. */
export function validateAssetOrganization({ folders, assets }: AssetOrganization): void {
  const folderById = new Map(folders.map((folder) => [folder.id, folder]))
  // The key joins parent and name, so equal names clash among siblings but not across parents.
  // Encoding the pair as JSON keeps the two parts from running together.
  const names = new Set(folders.map(({ parentId, name }) => JSON.stringify([parentId, nameKey(name)])))
  // Repeated ids or keys collapse in the map and the set, which shows as a smaller size.
  if (folderById.size < folders.length || names.size < folders.length) {
    throw new TextError(newReason('errors.folderTaken'))
  }
  for (const folder of folders) checkFolder(folder, folderById)
  if (new Set(assets.map(({ assetId }) => assetId)).size < assets.length) {
    throw new Error('An asset has multiple organization entries.')
  }
  if (assets.some(({ folderId }) => folderId !== null && !folderById.has(folderId))) {
    throw new Error('An asset references a missing folder.')
  }
}

/** Names from the top level down. */
export function folderPath(organization: AssetOrganization, folderId: string): string[] {
  const folderById = new Map(organization.folders.map((folder) => [folder.id, folder]))
  // An unknown id gives an empty path.
  return ancestryOf(folderById.get(folderId), folderById).map(({ name }) => name)
}

/**
 * Holds one answer for the whole module. The array is shared between callers, so sorting or
 * changing it in place would alter what the next one gets.
 */
let lastList: { inputs: readonly unknown[]; assets: MediaMetadata[] } | null = null

/** In library order without a sort. The same inputs answer the same list. */
export function filterAndSortAssets(
  items: MediaMetadata[],
  organization: AssetOrganization,
  filters: AssetFilters,
  kind?: string,
  sort?: AssetSort,
): MediaMetadata[] {
  const { query, folderId, tag } = filters
  // The filters are taken apart so that a fresh object with equal values still matches. Items and
  // organization are compared by identity, so they must be replaced, not mutated, for a change to
  // show.
  const inputs = [items, organization, query, folderId, tag, kind, sort]
  const known = lastList
  if (known && inputs.every((input, index) => Object.is(input, known.inputs[index]))) return known.assets
  const placementById = new Map(organization.assets.map((asset) => [asset.assetId, asset]))
  const nameOf = (media: MediaMetadata) => placementById.get(media.id)?.label ?? media.fileName
  // An empty query matches everything.
  const wanted = query && foldText(query.trim())
  const matches = (media: MediaMetadata) => {
    const placement = placementById.get(media.id)
    // Tags from the organization and from the media record count alike. The tag filter needs an
    // exact match, while the query finds folded parts of a text.
    const tags = [...(placement?.tags ?? []), ...media.tags]
    const texts = [nameOf(media), media.fileName, ...tags]
    return (
      (!wanted || texts.some((text) => foldText(text).includes(wanted))) &&
      (folderId === undefined || (placement?.folderId ?? null) === folderId) &&
      (!tag || tags.includes(tag)) &&
      (!kind || kindOfMimeType(media.mimeType) === kind)
    )
  }
  // Names ascend; dates and sizes run from newest and largest down.
  const order: Record<AssetSort, (one: MediaMetadata, other: MediaMetadata) => number> = {
    name: (one, other) => compareNames(nameOf(one), nameOf(other)),
    date: (one, other) => other.createdAt - one.createdAt,
    size: (one, other) => other.fileSize - one.fileSize,
  }
  const found = items.filter(matches)
  // Sorting in place is fine here, because the filter made a new array. Equal items keep their
  // library order.
  const assets = sort ? found.sort(order[sort]) : found
  lastList = { inputs, assets }
  return assets
}

function applyOperation(
  organization: AssetOrganization,
  operation: LibraryOperation,
  mediaIds: ReadonlySet<string>,
): AssetOrganization {
  switch (operation.type) {
    case 'create_folder':
      return makeFolders(organization, operation.path).organization
    case 'rename_folder':
    case 'move_folder':
    case 'delete_folder':
      return applyFolderOperation(organization, operation)
    case 'assign_assets': {
      // No path leaves the folder id null, which unfiles the assets.
      const { organization: made, folderId } = makeFolders(organization, operation.folderPath ?? [])
      return changePlacements(made, operation.assetIds, mediaIds, () => ({ folderId }))
    }
    case 'label_asset':
      return changePlacements(organization, [operation.assetId], mediaIds, () => ({ label: operation.label }))
    case 'tag_assets': {
      const { assetIds, add, remove } = operation
      return changePlacements(organization, assetIds, mediaIds, ({ tags }) => ({
        tags: [...new Set([...tags, ...add])].filter((tag) => !remove.includes(tag)),
      }))
    }
  }
}

type FolderOperation = Extract<LibraryOperation, { folderId: string }>

function applyFolderOperation(
  organization: AssetOrganization,
  operation: FolderOperation,
): AssetOrganization {
  const { folderId } = operation
  const { folders, assets } = organization
  // Without this check the mapping below would match nothing and pass for an unchanged result.
  if (!folders.some(({ id }) => id === folderId)) throw new TextError(newReason('errors.folderGone'))
  if (operation.type === 'delete_folder') {
    // Looking at direct children is enough, since a deeper folder implies one.
    const isUsed = folders.some(({ parentId }) => parentId === folderId)
    if (isUsed || assets.some((asset) => asset.folderId === folderId)) {
      throw new TextError(newReason('errors.folderNotEmpty'))
    }
    return { ...organization, folders: folders.filter(({ id }) => id !== folderId) }
  }
  // The new name or parent is not checked here; clashes, loops and missing parents surface when
  // the batch is validated.
  const patch =
    operation.type === 'rename_folder' ? { name: operation.name } : { parentId: operation.parentId }
  return {
    ...organization,
    folders: folders.map((folder) => (folder.id === folderId ? { ...folder, ...patch } : folder)),
  }
}

/** The folder at the path; what is missing on the way is made. */
function makeFolders(
  organization: AssetOrganization,
  path: readonly string[],
): { organization: AssetOrganization; folderId: string | null } {
  const folders = [...organization.folders]
  let folderId: string | null = null
  for (const name of path) {
    const parentId: string | null = folderId
    // Searches among the children of the folder found in the round before, starting at the top
    // level. An existing folder keeps its own spelling.
    let folder: AssetFolder | undefined = folders.find(
      (entry) => entry.parentId === parentId && isSameName(entry.name, name),
    )
    if (!folder) {
      folder = { id: newId(), parentId, name }
      folders.push(folder)
    }
    folderId = folder.id
  }
  // Folders are only appended here, so equal length means that nothing was made.
  const isSame = folders.length === organization.folders.length
  return { organization: isSame ? organization : { ...organization, folders }, folderId }
}

/** An asset without folder, label and tags needs no entry. */
function changePlacements(
  organization: AssetOrganization,
  assetIds: readonly string[],
  mediaIds: ReadonlySet<string>,
  change: (placement: AssetPlacement) => Partial<AssetPlacement>,
): AssetOrganization {
  // A map keeps the place of an entry that is set again and puts new ones last, so an unchanged
  // entry does not look different in the comparison by content.
  const placementById = new Map(organization.assets.map((asset) => [asset.assetId, asset]))
  for (const assetId of assetIds) {
    if (!mediaIds.has(assetId)) throw new TextError(newReason('errors.assetGone'))
    const placement = placementById.get(assetId) ?? { assetId, folderId: null, label: null, tags: [] }
    placementById.set(assetId, { ...placement, ...change(placement) })
  }
  const assets = [...placementById.values()].filter(
    ({ folderId, label, tags }) => folderId !== null || label !== null || tags.length > 0,
  )
  return { ...organization, assets }
}

function checkFolder(folder: AssetFolder, folderById: ReadonlyMap<string, AssetFolder>): void {
  const name = folder.name.trim()
  if (name === '' || name.length > MAX_NAME_LENGTH) {
    throw new TextError(newReason('errors.folderName', { count: MAX_NAME_LENGTH }))
  }
  const ancestry = ancestryOf(folder, folderById)
  // A sound chain starts at a top-level folder. A parent left over means the walk stopped early:
  // either that parent is unknown, or it is known and was already visited. With top moved into
  // inner, the chain is inner, top, and inner still names top.
  const { parentId } = firstOf(ancestry)
  if (parentId !== null) {
    throw new TextError(
      newReason(folderById.has(parentId) ? 'errors.folderInItself' : 'errors.parentFolderGone'),
    )
  }
  if (ancestry.length > MAX_FOLDER_DEPTH) {
    throw new TextError(newReason('errors.folderNesting', { count: MAX_FOLDER_DEPTH }))
  }
}

/** From the top level down; it ends where a folder would come twice. */
function ancestryOf(
  folder: AssetFolder | undefined,
  folderById: ReadonlyMap<string, AssetFolder>,
): AssetFolder[] {
  const ancestry: AssetFolder[] = []
  // The test for a repeat ends the walk in a loop of parents, which would otherwise go on forever.
  for (let current = folder; current && !ancestry.includes(current); ) {
    ancestry.unshift(current)
    current = current.parentId === null ? undefined : folderById.get(current.parentId)
  }
  return ancestry
}
