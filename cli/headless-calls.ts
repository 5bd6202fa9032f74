import { join } from 'node:path'
import { describePlan } from '@quobrix/agent-core/plan/figures'
import { projectPlanSchema } from '@quobrix/agent-core/plan/records'
import type { ReceiptStatus } from '@quobrix/agent-core/records'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { counted } from '@quobrix/agent-core/wording/counted'
import { loadProjectFile } from '@/headless/lib/workspace'
import { type EngineOutput, runEngineLine } from './engine-line'
import type { EngineOptions } from './engine-options'
import { type EngineWork, type GivenArgs, HEADLESS, NO_PROJECT } from './headless-tools'
import { makePictureFolder, removePictureFolder } from './picture-folder'
import { settings } from './settings'
import { capturePage, fetchLink, type Outcome } from './web-import'

const MAIN_ONLY =
  'The headless command line works on Main. Open the project in Quobrix to work in a sequence tab.'
const NEEDS_APP =
  'Fetching links and capturing pages need the Quobrix Mac app: open the project in it, or use the quobrix it installs (quobrix --install), whose headless mode has them.'
const NEEDS_PROJECT =
  'Name the project: pass --project <file> (or set QUOBRIX_PROJECT), or open it in Quobrix and run the command without --project.'
/** The plan read is the one command without a row. */
const NEEDS_EDITOR = `This needs the open editor: open the project in Quobrix and run it without --project. Headless runs ${HEADLESS.size + 1} commands (project read, plan read, look, verify, render, music, audio place, captions, caption follow and caption export, shaders, graphic inputs and paint, tracking and attach, stabilize, track camera, reframe and footage fixes, and imports of named files and fonts).`

/** What a tool answers on a project file. */
export async function answerCall(
  tool: ToolName,
  args: GivenArgs,
  sequence: string | undefined,
  engine: EngineOptions,
): Promise<Outcome> {
  if (sequence !== undefined && sequence.toLowerCase() !== 'main') return denied(MAIN_ONLY)
  const { link, page } = (tool === 'import_assets' ? args : {}) as Partial<ToolArgs<'import_assets'>>
  const { toolbelt } = settings
  if ((link || page) && !toolbelt) return denied(NEEDS_APP)
  const row = HEADLESS.get(tool)
  const projectFile = typeof engine.project === 'string' ? engine.project : undefined
  if (projectFile === undefined && row && !NO_PROJECT.has(tool)) return denied(NEEDS_PROJECT)

  const file = projectFile!
  if (link && toolbelt) return fetchLink(link, { projectFile: file, engine, toolbelt })
  if (page && toolbelt) return capturePage(page, { projectFile: file, engine, toolbelt })
  if (tool === 'read_project' && args.plan) return readPlanFile(file, args.plan)
  const work = row?.(args, file)
  return work ? runWork(work, engine) : denied(NEEDS_EDITOR)
}

async function runWork(work: EngineWork, engine: EngineOptions): Promise<Outcome> {
  if ('words' in work) {
    const output = await (work.picture
      ? drawPicture(work.words, work.picture, engine)
      : runEngineLine(work.words, engine))
    if (!output.ok) return failureOf(output)
    const { summary = 'Done.', ...result } = resultOf(output) as { summary?: string; warnings?: object[] }
    if (!work.warnings?.length) return { status: 'success', summary, data: result }
    const warnings = [...(result.warnings ?? []), ...work.warnings]
    return { status: 'success', summary, data: { ...result, warnings } }
  }
  const imported: object[] = []
  for (const words of work.imports) {
    const output = await runEngineLine(words, engine)
    if (!output.ok) return failureOf(output, imported)
    imported.push(resultOf(output))
  }
  const count = counted(imported.length, 'file')
  return { status: 'success', summary: `Imported ${count}.`, data: { imported } }
}

/** Without a picture the folder goes again. */
async function drawPicture(
  words: readonly string[],
  name: string,
  engine: EngineOptions,
): Promise<EngineOutput> {
  const folder = makePictureFolder()
  let isDrawn = false
  try {
    const output = await runEngineLine([...words, '--out', join(folder, name)], engine)
    isDrawn = output.ok
    return output
  } finally {
    if (!isDrawn) removePictureFolder(folder)
  }
}

/** Names what had succeeded before. */
function failureOf({ error }: EngineOutput, done: readonly object[] = []): Outcome {
  const summary = error?.message ?? 'The engine refused it.'
  const details = error?.details as object | undefined
  if (done.length === 0) return { status: 'error', summary, data: details }
  return { status: 'error', summary, data: { done, ...details } }
}

function resultOf({ ok: _, command: __, error: ___, ...result }: EngineOutput): Record<string, unknown> {
  return result
}

function denied(summary: string): Outcome {
  return { status: 'denied', summary }
}

/** The saved plan of a project, or one of its versions. */
function readPlanFile(
  projectFile: string,
  options: { version?: number; versions?: boolean },
): { status: ReceiptStatus; summary: string; data?: unknown } {
  const stored = loadProjectFile(projectFile).project.timeline?.plan
  const plan = projectPlanSchema.optional().safeParse(stored ?? undefined)
  if (plan.success) return { status: 'success', ...describePlan(plan.data, settings.prices, options) }
  const summary = "The project's plan could not be read; open the project in Quobrix to repair it."
  return { status: 'error', summary }
}
