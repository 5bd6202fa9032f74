import { firstOf } from '@/base/known-entries'
import type { AssetOrganization } from '@/document/records'
import { folderPath, type LibraryOperation } from '@/storage/library/asset-organization'

/** Where assets go when no folder of the library is chosen by its id. */
export const KEEP_FOLDER = '__keep'
export const NO_FOLDER = '__root'
export const NEW_FOLDER = '__new'

/** What a person chose for some assets. */
export interface OrganizeChoice {
  assetIds: string[]
  folder: string
  /** Of a new folder, with those it lies in: names with slashes between them. */
  newFolder: string
  /** Counts for a single asset only. */
  label: string
  /** Names with commas between them. */
  addTags: string
  removeTags: string
}

export function organizeOperations(
  choice: OrganizeChoice,
  organization: AssetOrganization,
): LibraryOperation[] {
  const { assetIds } = choice
  const operations: LibraryOperation[] = []
  if (choice.folder !== KEEP_FOLDER) {
    operations.push({ type: 'assign_assets', assetIds, folderPath: chosenPath(choice, organization) })
  }
  if (assetIds.length === 1) {
    operations.push({ type: 'label_asset', assetId: firstOf(assetIds), label: choice.label.trim() || null })
  }
  const [add, remove] = [splitNames(choice.addTags, ','), splitNames(choice.removeTags, ',')]
  if (add.length > 0 || remove.length > 0) operations.push({ type: 'tag_assets', assetIds, add, remove })
  return operations
}

function chosenPath({ folder, newFolder }: OrganizeChoice, organization: AssetOrganization): string[] | null {
  if (folder === NO_FOLDER) return null
  return folder === NEW_FOLDER ? splitNames(newFolder, '/') : folderPath(organization, folder)
}

function splitNames(text: string, separator: string): string[] {
  const names = text.split(separator).map((name) => name.trim())
  return names.filter((name) => name !== '')
}
