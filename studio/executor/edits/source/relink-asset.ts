/*
 * Connects a missing library asset to a file that the person picks. Whatever can be refused
 * without the person is refused first; approval and the picker follow. The guard is made after
 * approval, then checked before the picker and after each later wait, so a call that has ended
 * doesn't go on to relink.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { showMediaFilePicker } from '@/storage/library/file-picker'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaFileById } from '@/storage/library/media-lookup'
import { refuseInvalid, ToolCallError } from '../../core/errors'
import { fact } from '../../core/facts'
import type { HandlerContext, ToolResult } from '../../records'
import { refusingFailures } from '../../tracking/tracking-jobs'
import { libraryGuard } from './import-assets'

const MAX_NAME = 80

/** The person shows where the file of a missing asset is now. */
export async function relinkAsset(
  { args: { assetId }, scope }: ToolCall<'relink_asset'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const media = MediaLibraryStore.getState().mediaById[assetId]
  if (!media) refuseInvalid('An asset is not in this project. Read list_assets for its current IDs.')
  const name = quoteOutside(media.fileName, MAX_NAME)
  // Without a recorded hash no chosen file could be compared with the original, so the person
  // isn't even asked.
  if (!media.contentHash) {
    refuseInvalid(
      `Nothing was recorded that could identify the original file of ${name}. Ask the person to relink it in the media panel.`,
    )
  }
  // A lookup that fails counts as missing, just like one that finds nothing; only a file that was
  // found leads to a refusal.
  if (await getMediaFileById(assetId).catch(() => null)) {
    refuseInvalid(`${name} is not missing: its file can be read. Nothing was changed.`)
  }
  await context.approve({
    summary: `Choose the missing file of ${name}`,
    details: [
      fact(
        'file',
        'Only the file selected in the picker is read. It must be byte-identical to the original.',
        { name: media.fileName },
      ),
      'Clips, captions and edits that use the asset stay as they are. No upload, paid work or undo entry.',
    ],
  })
  const guard = libraryGuard(scope.projectId, context)
  guard.assertCurrent()
  const [handle] = await showMediaFilePicker()
  guard.assertCurrent()
  // Picking nothing ends the call as denied, before the library is touched.
  if (!handle) throw new ToolCallError('denied', 'No file was chosen. The asset is still missing.')
  const { relinkSameFile } = MediaLibraryStore.getState()
  const { fileName } = await refusingFailures(relinkSameFile(assetId, handle, guard))
  guard.assertCurrent()
  return {
    summary: `${name} is connected to its file again.`,
    data: { assetId, fileName, timelineChanged: false, undoable: false },
  }
}
