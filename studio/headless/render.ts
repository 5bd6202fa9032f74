import { resolve } from 'node:path'
import { taskError, withLocalPage, workspaceOf } from './engine-calls'
import { assertNamesFile, readProject } from './files'
import type { ParsedCommand } from './lib/engine-cli'
import { plannedOutput, prepareJob, renderJob } from './lib/render-core'
import { withScratchFolder } from './lib/scratch-folder'
import { readProjectFontFiles } from './lib/workspace'
import { withOutputClaimed } from './output-claim'
import { required } from './project-edits'
import type { RenderSummary } from './records'

type RenderAnswer = { out: string } & Pick<
  RenderSummary,
  'mimeType' | 'fileSize' | 'durationSeconds' | 'leftOut' | 'reachedLufs' | 'warnings'
>

/** Larger films take so long that the start of a browser of their own doesn't matter. */
const MOST_BYTES_IN_MEMORY = 256 * 1024 ** 2

/** Renders a project to a file; `optionNames` are those that the render itself reads. */
export async function renderProjectFile(
  { options, positional }: ParsedCommand,
  optionNames: readonly string[],
): Promise<RenderAnswer> {
  const projectFile = required(positional, 'project')
  const given = optionNames.filter((name) => options[name] !== undefined).map((name) => [name, options[name]])
  const out = required(options, 'out')
  // The container is added to the name, so a folder would get a film beside it.
  assertNamesFile(out)
  const request = { ...Object.fromEntries(given), projectObject: readProject(projectFile), out }
  try {
    const { film, mostBytes } = plannedOutput(request)
    return await withWorkspace(workspaceOf(options), (workspace) =>
      withOutputClaimed(film, () =>
        withLocalPage(
          options,
          workspace,
          async (page, mediaUrlOf) => {
            const job = await prepareJob(workspace, request, mediaUrlOf)
            const fonts = { projectJsonPath: resolve(projectFile), workspace }
            const { outputPath: out, ...summary } = await renderJob(
              page,
              { ...job, fontFiles: readProjectFontFiles(job.project, fonts) },
              { onWarn() {} },
            )
            const { mimeType, fileSize, durationSeconds, leftOut, reachedLufs, warnings } = summary
            return { out, mimeType, fileSize, durationSeconds, leftOut, reachedLufs, warnings }
          },
          { onDisk: !(mostBytes <= MOST_BYTES_IN_MEMORY) },
        ),
      ),
    )
  } catch (error) {
    throw taskError(error)
  }
}

/** A project that uses no media renders without a library. */
async function withWorkspace<T>(
  workspace: string | undefined,
  task: (workspace: string) => Promise<T>,
): Promise<T> {
  return workspace === undefined ? withScratchFolder('render', task) : task(workspace)
}
