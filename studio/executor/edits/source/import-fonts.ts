/*
 * Embeds fonts in the open project, from files named in its folder or from files that the person
 * picks. The number of named files is checked first, then approval is asked, then the files are
 * fetched and handed to the storage import. One guard, tied to the run and the project, is checked
 * around the fetching and also passed into both storage steps.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import type { EditGuard } from '@/base/abort-guard'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ImportedFontRecord } from '@/document/records'
import { importProjectFonts, pickFontFiles } from '@/storage/library/project-fonts'
import { isSwitchable } from '@/text/fonts/feature-tables'
import { refuseInvalid, ToolCallError } from '../../core/errors'
import { fact } from '../../core/facts'
import type { Approval, HandlerContext, ToolResult } from '../../records'
import { readProjectImportFiles } from './project-files'

/** Embeds font files in the project; the timeline stays as it is. */
export async function importFonts(
  { args: { maxFiles, projectFiles }, scope: { projectId } }: ToolCall<'import_fonts'>,
  context: HandlerContext,
): Promise<ToolResult> {
  // Only named files can be counted before approval; picked ones are counted in pickedFiles. With
  // maxFiles at 2, three names are refused as a whole instead of embedding the first two.
  if (projectFiles && projectFiles.length > maxFiles) {
    refuseInvalid(
      `These are ${projectFiles.length} files, and maxFiles is ${maxFiles}. No font was imported: name fewer, or raise maxFiles.`,
    )
  }
  await context.approve(importApproval(maxFiles, projectFiles))
  const guard = fontImportGuard(projectId, context)
  // The person may take a while to answer, and by then the run may be stopped or another project
  // open. The same holds for the picker, hence the second check below.
  guard.assertCurrent()
  const files = await (projectFiles
    ? readProjectImportFiles(projectId, projectFiles, guard)
    : pickedFiles(maxFiles))
  guard.assertCurrent()
  context.onProgress(`Importing ${files.length === 1 ? files[0]!.name : `${files.length} fonts`}`)
  const { added, failed } = await importProjectFonts(files, { projectId, guard })
  // A refused file does not fail the call: one good and one bad file give "1 of 2", with the bad
  // one listed under refused.
  return {
    summary: `${added.length} of ${files.length} font files were embedded in the project.`,
    data: { added: added.map(describeFace), refused: failed, timelineChanged: false, undoable: false },
  }
}

function importApproval(maxFiles: number, projectFiles: readonly string[] | undefined): Approval {
  return {
    summary: projectFiles ? 'Embed fonts from the project folder' : 'Choose fonts to embed',
    details: [
      projectFiles
        ? fact('file', `Embed these files: ${projectFiles.join(', ')}. At most 32 MiB each.`, {
            name: projectFiles.join(', '),
          })
        : fact(
            'pick',
            `Choose up to ${maxFiles} TTF, OTF, WOFF or WOFF2 files, at most 32 MiB each. Only files selected in the picker are read.`,
          ),
      'Copies the fonts into this project, where all of its text can use them. Fonts whose licence forbids embedding are refused.',
      'Embedded fonts stay after an undo, and when the import is stopped.',
    ],
  }
}

async function pickedFiles(maxFiles: number): Promise<File[]> {
  // An empty choice counts as a denial. The picker is only told whether several files are allowed,
  // so the exact limit is enforced afterwards, and too many files refuse the whole choice.
  const files = await pickFontFiles({ multiple: maxFiles > 1 })
  if (files.length === 0) throw new ToolCallError('denied', 'No file was chosen. No font was imported.')
  if (files.length > maxFiles) refuseInvalid(`Choose up to ${maxFiles} files. No font was imported.`)
  return files
}

function describeFace({ fileName, family, style, weight, axes, features, license }: ImportedFontRecord) {
  // Only tags that can be switched are reported. If none remain, the length 0 spreads to nothing
  // and the result has no features field.
  const switchable = features?.flatMap(({ tag }) => (isSwitchable(tag) ? [tag] : []))
  return {
    fileName,
    family,
    style,
    weight,
    license,
    ...(axes && { axes }),
    ...(switchable?.length && { features: switchable }),
  }
}

/** Keeps the import to the run and the project that it was called in. */
function fontImportGuard(projectId: string, { signal, assertScope }: HandlerContext): EditGuard {
  return {
    signal,
    // The first failing check decides the error: scope, then a stopped run, then the project.
    assertCurrent() {
      assertScope()
      if (signal.aborted) {
        throw new ToolCallError(
          'cancelled',
          'Font import stopped. Fonts already embedded stay; check list_finishing_options fonts before retrying.',
        )
      }
      // The store is read anew at each check. With no project open the id is undefined, which also
      // counts as stale.
      if (CurrentProjectStore.getState().currentProject?.id !== projectId) {
        throw new ToolCallError('stale', 'Open the project again before importing fonts.')
      }
    },
  }
}
