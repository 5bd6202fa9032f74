/*
 * Brings files into the library of the project that the call was made for, and leaves the timeline
 * alone. A link or a page goes to its own importer. Otherwise the person approves first, and the
 * files come from a sequence folder, from named project files or from the picker. They are grouped
 * so that numbered frames and model companions travel with their main file, then imported one by
 * one with an outcome for each. One guard goes through all the steps and ends the work when the
 * run is stopped or the project closes.
 */
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { collectGltfCompanions } from '@/assets/gltf-companions'
import type { EditGuard } from '@/base/abort-guard'
import { showMediaFilePicker } from '@/storage/library/file-picker'
import { groupImageSequences, isNumberedStill, LONGEST_SEQUENCE } from '@/storage/library/image-sequences'
import type { ImportBatch } from '@/storage/library/import-batch'
import { MediaImportError } from '@/storage/library/import-errors'
import type { ImportOptions } from '@/storage/library/import-media'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { refuseInvalid, ToolCallError } from '../../core/errors'
import { fact } from '../../core/facts'
import { summarizeModelFacts } from '../../media/model-facts'
import type { Approval, HandlerContext, ToolResult } from '../../records'
import { readProjectImportFiles, readProjectImportFrames } from './project-files'
import { capturePage, fetchLink } from './web-import'

interface ImportOutcome {
  fileName: string
  /** `existing` when the library had the same content already. */
  status: 'imported' | 'existing' | 'failed-or-unverified'
  assetId?: string
  /** The compound clip made of a layered picture. */
  compositionId?: string
  /** What of the file was left out, with the names of the layers. */
  notes?: string[]
  /** Of an image sequence. */
  frames?: number
  model?: ReturnType<typeof summarizeModelFacts>
  /**
   * Filled only for a MediaImportError, so a failed outcome may have neither code nor message.
   */
  code?: string
  message?: string
}

const MEBIBYTE = 1024 ** 2
/**
 * The approval and refusal texts below spell these limits out as 2 GiB, 128 MiB and 256 MiB, so
 * numbers and texts must change together.
 */
const MAX_PROJECT_FILE_BYTES = 2048 * MEBIBYTE
const MAX_PICKED_FILE_BYTES = 128 * MEBIBYTE
const MAX_PICKED_BYTES = 256 * MEBIBYTE

/** Copies files into the project's library; the timeline stays as it is. */
export async function importAssets(
  { args, scope }: ToolCall<'import_assets'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const request = args
  const { link, page, projectFiles, maxFiles, sequenceFolder, sequenceFps } = request
  const guard = libraryGuard(scope.projectId, context)
  // A link wins over a page. Both leave before the approval below, which speaks only of files from
  // the project or the picker.
  if (link) return fetchLink(link, scope.projectId, guard, context)
  if (page) return capturePage(page, scope.projectId, guard, context)
  await context.approve(importApproval(request))
  guard.assertCurrent()
  const files = await chosenFiles(request, scope.projectId, guard)
  guard.assertCurrent()

  // Each sequence is kept under one primary file, which is later used to look up its frames. The
  // jpeg option is on only when a sequence folder was named.
  const { primary, sequences } = groupImageSequences(files, ({ name }) => name, {
    jpeg: sequenceFolder !== undefined,
  })
  const { primary: single, companions } = await collectGltfCompanions(primary, (file) => file)
  // From a sequence folder only the files that stand for a sequence are kept; single pictures in
  // it are passed over.
  const wanted = sequenceFolder === undefined ? single : single.filter((file) => sequences.has(file))
  if (wanted.length === 0) {
    refuseInvalid(`${sequenceFolder} holds no run of three or more numbered PNG, JPEG or WebP pictures.`)
  }
  // Counted after grouping, so a sequence is one file and companions do not count. The picker
  // tests the raw number of chosen files instead.
  if (projectFiles && wanted.length > maxFiles) {
    refuseInvalid(
      `These are ${wanted.length} files, and maxFiles is ${maxFiles}. Nothing was imported: name fewer, or raise maxFiles to at most 10.`,
    )
  }
  // One object is shared by all imports of this call, so it must not be made anew inside the loop.
  const batch: ImportBatch = {}
  const outcomes: ImportOutcome[] = []
  // Importing in turn means that a stop leaves the finished files in the library and begins no
  // further one.
  for (const file of wanted) {
    context.onProgress(`Importing ${file.name} (${outcomes.length + 1} of ${wanted.length})`)
    const sequenceFrames = sequences.get(file)
    const options = { batch, guard, companions: companions.get(file), sequenceFrames, sequenceFps }
    outcomes.push(await importBatchFile(file, scope.projectId, options))
  }
  // Files with the status existing count too, since their content is in the library either way.
  const added = outcomes.filter(({ status }) => status !== 'failed-or-unverified')
  return {
    summary: `${added.length} of ${outcomes.length} files are in the project library. No timeline clip was placed.`,
    data: { files: outcomes, timelineChanged: false, undoable: false },
  }
}

/**
 * The cases come in the same order as in chosenFiles: sequence folder, project files, picker. If
 * the two orders differ, the person approves one source and another is read.
 */
function importApproval({ maxFiles, projectFiles, sequenceFolder }: ToolArgs<'import_assets'>): Approval {
  const shared = [
    'Copies selected media to this account-owned project workspace through the normal importer. Full-content duplicate matches reuse an existing project asset.',
    'Adds library assets only. No timeline placement, caption attachment, transcription, upload, paid work or undo entry.',
    'Stopping prevents further files from importing, but completed imports remain. A partial result lists completed and failed files; inspect the library before retrying.',
  ]
  if (sequenceFolder !== undefined) {
    const limit = LONGEST_SEQUENCE.toLocaleString('en')
    return {
      summary: 'Import an image sequence from the project',
      details: [
        fact(
          'file',
          `Import the numbered frames in ${sequenceFolder} as one video each sequence, at most ${limit} frames.`,
          { name: sequenceFolder },
        ),
        ...shared,
      ],
    }
  }
  if (projectFiles) {
    return {
      summary: 'Import authored project files',
      details: [
        fact(
          'file',
          `Import these current-project files: ${projectFiles.join(', ')}. At most ${maxFiles} files, 2 GiB each.`,
          { name: projectFiles.join(', ') },
        ),
        ...shared,
      ],
    }
  }
  return {
    summary: 'Choose local files to import',
    details: [
      fact(
        'pick',
        `Choose up to ${maxFiles} media files, at most 128 MiB each and 256 MiB total. Only files selected in the picker are read.`,
      ),
      ...shared,
    ],
  }
}

async function chosenFiles(
  { maxFiles, projectFiles, sequenceFolder }: ToolArgs<'import_assets'>,
  projectId: string,
  guard: EditGuard,
): Promise<File[]> {
  if (sequenceFolder !== undefined) {
    return readProjectImportFrames(projectId, sequenceFolder, isNumberedStill, LONGEST_SEQUENCE, guard)
  }
  return projectFiles
    ? readProjectImportFiles(projectId, projectFiles, guard, MAX_PROJECT_FILE_BYTES)
    : pickFiles(maxFiles)
}

/**
 * All or nothing: one file or one byte too many refuses the whole choice before any import begins.
 */
async function pickFiles(maxFiles: number): Promise<File[]> {
  const handles = await showMediaFilePicker({ multiple: maxFiles > 1 })
  // Closing the picker without a choice counts as the person saying no, not as a faulty call.
  if (handles.length === 0) throw new ToolCallError('denied', 'No file was chosen. Nothing was imported.')
  if (handles.length > maxFiles) refuseInvalid(`Choose up to ${maxFiles} files. Nothing was imported.`)
  const files = await Promise.all(handles.map((handle) => handle.getFile()))
  if (files.some(({ size }) => size > MAX_PICKED_FILE_BYTES)) {
    refuseInvalid(
      'One of these files is over 128 MiB. Nothing was imported: drop it into the studio by hand.',
    )
  }
  // Both limits include their own value: two files of exactly 128 MiB make 256 MiB and pass.
  if (files.reduce((bytes, { size }) => bytes + size, 0) <= MAX_PICKED_BYTES) return files
  return refuseInvalid('These files are over 256 MiB together. Nothing was imported: choose fewer.')
}

/** A file that fails does not stop the others, but a stopped run or a closed project does. */
async function importBatchFile(
  file: File,
  projectId: string,
  options: ImportOptions & { guard: EditGuard },
): Promise<ImportOutcome> {
  const { guard, sequenceFrames } = options
  const fileName = file.name
  try {
    const { mediaLibraryService } = await import('@/storage/library/media-library-service')
    // Loading the service is a wait as well, so the guard is asked again before anything is
    // written.
    guard.assertCurrent()
    const asset = await mediaLibraryService.importMediaFile(file, projectId, options)
    guard.assertCurrent()
    const { prependMediaItem } = MediaLibraryStore.getState()
    // Each item goes to the front, so adding the layer media first leaves the asset itself at the
    // top.
    for (const media of [...(asset.layerMedia ?? []), asset]) prependMediaItem(media)
    return {
      fileName,
      status: asset.isDuplicate ? 'existing' : 'imported',
      assetId: asset.id,
      ...(asset.layeredCompositionId && { compositionId: asset.layeredCompositionId }),
      ...(asset.notes && { notes: asset.notes }),
      ...(sequenceFrames && { frames: sequenceFrames.length }),
      ...(asset.model && { model: summarizeModelFacts(asset.model) }),
    }
  } catch (error) {
    // Throws on a stopped run or a closed project, which keeps that from being listed as the
    // failure of one file and ends the loop in importAssets.
    guard.assertCurrent()
    // Other kinds of error give only the status; their wording is not passed on.
    const known = error instanceof MediaImportError ? { code: error.code, message: error.message } : {}
    return { fileName, status: 'failed-or-unverified', ...known }
  }
}

/** For work on the library of the project that a call was made for. */
export function libraryGuard(projectId: string, { signal, assertScope }: HandlerContext): EditGuard {
  return {
    signal,
    // Asks for the stop signal first, then the scope, then the open project. The store is read at
    // each check and not when the guard is made, so a change of project in the middle of an import
    // is noticed.
    assertCurrent() {
      signal.throwIfAborted()
      assertScope()
      if (MediaLibraryStore.getState().currentProjectId === projectId) return
      throw new ToolCallError('stale', 'The project was closed. No further file was taken in.')
    },
  }
}
