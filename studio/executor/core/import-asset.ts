/*
 * Imports one file into the media library together with its attribution and reports the stored
 * asset as a tool result, leaving the timeline alone.
 */
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { ToolResult } from '../records'

/** Brings a file that a tool fetched or made into the open project's library. */
export async function importToolAsset(
  file: File,
  attribution: Attribution,
  assertScope: () => void,
): Promise<ToolResult> {
  assertScope()
  const [asset] = await MediaLibraryStore.getState().importMediaFromFile(file, { attribution })
  // The project may change while the import is awaited, so the scope is checked again before
  // success is reported.
  assertScope()
  if (!asset) throw new Error(`${file.name} could not be imported.`)
  const { id, fileName, mimeType, duration, isDuplicate = false } = asset
  return {
    summary: 'The asset is verified in the project library. No timeline clip was placed.',
    data: {
      asset: { assetId: id, fileName, mimeType, durationSeconds: duration },
      attribution,
      duplicate: isDuplicate,
      timelineChanged: false,
      undoable: false,
    },
  }
}
