/*
 * Turns the stored metadata and the asset folders of a project into valid records, whatever the
 * input holds. Fields are read one by one, and what cannot be read is left out or gets a default,
 * so a damaged entry does not stop the project from opening. For the folders, a map from each id
 * to its parent is filled first, then mended, and only then used to place folders and assets.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { AssetOrganization, AssetPlacement, ProjectMetadata } from '../records'
import { normalizeScene3dSettings } from '../records/scene-3d'
import { normalizeMotionBlur } from '../values/canvas-rules'
import { choiceOf, eitherOf, listOf, readColor, readText, recordOf } from '../values/field-readers'
import { canvasOf } from './stored-timelines'

const readCanvasColor = eitherOf(readColor, choiceOf('transparent'))

/** A project from before there was a choice goes on blending and scaling as it did. */
export function normalizeProjectMetadata(stored: unknown, isOlder: boolean): ProjectMetadata {
  const fields = isRecord(stored) ? stored : {}
  const { width, height, fps } = canvasOf(fields)
  const backgroundColor = readCanvasColor(fields.backgroundColor)
  const motionBlur = normalizeMotionBlur(fields.motionBlur)
  const colorSpace = choiceOf('srgb', 'display-p3')(fields.colorSpace)
  const scene3d = normalizeScene3dSettings(fields.scene3d)
  const loudness = choiceOf('social', 'web', 'off')(fields.loudness)
  // Optional fields without a readable value get no key at all. The two with a default keep a
  // valid stored choice, even in an older project.
  return {
    width,
    height,
    fps,
    ...(backgroundColor && { backgroundColor }),
    colorBlending: choiceOf('linear', 'srgb')(fields.colorBlending) ?? (isOlder ? 'srgb' : 'linear'),
    textParentScale: choiceOf('scale', 'reflow')(fields.textParentScale) ?? (isOlder ? 'reflow' : 'scale'),
    ...(motionBlur && { motionBlur }),
    ...(colorSpace && { colorSpace }),
    ...(scene3d && { scene3d }),
    ...(loudness && { loudness }),
  }
}

const readFolder = recordOf({ id: readText, name: readText }, ['id', 'name'])
const readPlacement = recordOf({ assetId: readText, tags: listOf(readText) }, ['assetId'])

/** Folders whose way up is broken or runs in a circle stand at the top. */
export function normalizeOrganization(stored: unknown): AssetOrganization {
  const { folders, assets } = isRecord(stored) ? stored : {}
  // Null stands for the top. The map also tells which folder ids exist.
  const parentOf = new Map<string, string | null>()
  // The first folder with an id wins. The parent is read from the raw value because readFolder
  // does not list it.
  const known = listOf((value) => {
    const folder = readFolder(value)
    if (!folder || parentOf.has(folder.id)) return undefined
    parentOf.set(folder.id, readText((value as { parentId?: unknown }).parentId) ?? null)
    return folder
  })(folders)
  // Mending one folder can mend others: with a in b and b in a, a is checked first and moves to
  // the top, after which b leads there through a and stays in it.
  for (const id of parentOf.keys()) if (!leadsToTop(id, parentOf)) parentOf.set(id, null)

  const placed = new Set<string>()
  const placements = listOf((value): AssetPlacement | undefined => {
    const asset = readPlacement(value)
    if (!asset || placed.has(asset.assetId)) return undefined
    placed.add(asset.assetId)
    const { folderId, label } = value as { folderId?: unknown; label?: unknown }
    // An asset whose folder does not exist is kept, outside of any folder.
    const folder = readText(folderId)
    return {
      assetId: asset.assetId,
      folderId: folder && parentOf.has(folder) ? folder : null,
      label: readText(label) ?? null,
      tags: asset.tags ?? [],
    }
  })(assets)
  // Parents come from the map, as they may have changed since the folders were read.
  return {
    folders: (known ?? []).map((folder) => ({ ...folder, parentId: parentOf.get(folder.id) ?? null })),
    assets: placements ?? [],
  }
}

function leadsToTop(folderId: string, parentOf: ReadonlyMap<string, string | null>): boolean {
  // Starting with the folder itself catches one that is its own parent. As no id may be met twice,
  // the walk must end.
  const met = new Set([folderId])
  for (let parent = parentOf.get(folderId); parent !== null; parent = parentOf.get(parent)) {
    // Undefined means that the parent is not among the folders.
    if (parent === undefined || met.has(parent)) return false
    met.add(parent)
  }
  return true
}
