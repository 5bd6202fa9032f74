/*
 * Answers one tool call on a saved project file. answerCall settles refusals first, then imports
 * of links and pages, plan reads and saves, and hands what remains to headlessWork, which turns
 * the call into words for the engine. runWork runs those words through runEngineLine and shapes
 * the output into an Outcome. The order of the checks matters, since later ones rely on what
 * earlier ones have ruled out.
 */
import { describePlan } from '@quobrix/agent-core/plan/figures'
import { projectPlanSchema } from '@quobrix/agent-core/plan/records'
import type { ReceiptStatus } from '@quobrix/agent-core/records'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { counted } from '@quobrix/agent-core/wording/counted'
import { loadProjectFile } from '@/headless/lib/workspace'
import type { ToolAnswer } from '@/headless/records'
import { type EngineOutput, runEngineLine } from './engine-line'
import type { EngineOptions } from './engine-options'
import { type EngineWork, type GivenArgs, headlessWork, MAIN_ONLY, NO_PROJECT } from './headless-tools'
import { settings } from './settings'
import { capturePage, fetchLink, type Outcome } from './web-import'

const ON_MAIN =
  'The headless command line does this on Main alone. Open the project in Quobrix to do it in a sequence tab.'
const NEEDS_APP =
  'Fetching links and capturing pages need the Quobrix Mac app: open the project in it, or use the quobrix it installs (quobrix --install), whose headless mode has them.'
const NEEDS_PROJECT =
  'Name the project: pass --project <file> (or set QUOBRIX_PROJECT), or open it in Quobrix and run the command without --project.'
const NEEDS_EDITOR = 'This needs the open editor: open the project in Quobrix and run it without --project.'

/** What a tool answers on a project file. */
export async function answerCall(
  tool: ToolName,
  args: GivenArgs,
  named: string | undefined,
  engine: EngineOptions,
): Promise<Outcome> {
  // Any casing of "main" becomes undefined, so "MAIN" takes the same path as naming no sequence.
  const sequence = named?.toLowerCase() === 'main' ? undefined : named
  const { link, page } = (tool === 'import_assets' ? args : {}) as Partial<ToolArgs<'import_assets'>>
  const { toolbelt } = settings
  // Comes before the project check, so a link without a toolbelt gets this answer even when no
  // project is named.
  if ((link || page) && !toolbelt) return denied(NEEDS_APP)
  const projectFile = typeof engine.project === 'string' ? engine.project : undefined
  // Tools in NO_PROJECT go on with projectFile undefined, for which headlessWork puts in its empty
  // project.
  if (projectFile === undefined && !NO_PROJECT.has(tool)) return denied(NEEDS_PROJECT)

  if (projectFile !== undefined && toolbelt) {
    if (link) return fetchLink(link, { projectFile, engine, toolbelt })
    if (page) return capturePage(page, { projectFile, engine, toolbelt })
  }
  // Has to come before headlessWork: on Main its read_project row ignores the arguments and would
  // answer with the source instead of the plan.
  if (projectFile !== undefined && tool === 'read_project' && args.plan) {
    return readPlanFile(projectFile, args.plan)
  }
  if (tool === 'save_project')
    return { status: 'no-op', summary: 'Every edit is in the project file already.' }
  const work = headlessWork(tool, args, projectFile, sequence)
  if (work) return runWork(work, engine)
  // No work means a tool of the editor, a MAIN_ONLY tool with a sequence named, or arguments that
  // its row can't express, such as import_assets without projectFiles. The second case alone gets
  // ON_MAIN.
  return denied(sequence !== undefined && MAIN_ONLY.has(tool) ? ON_MAIN : NEEDS_EDITOR)
}

async function runWork(work: EngineWork, engine: EngineOptions): Promise<Outcome> {
  if ('call' in work) return outcomeOf(await runEngineLine(work.call, engine))
  if ('words' in work) {
    const output = await runEngineLine(work.words, engine)
    if (!output.ok) return failureOf(output)
    // The summary is taken out here so that it doesn't appear a second time in data.
    const { summary = 'Done.', ...result } = resultOf(output) as { summary?: string; warnings?: object[] }
    // Tests the length because export_project hands over a list even when it has nothing to warn
    // of.
    if (!work.warnings?.length) {
      return { status: 'success', summary, data: work.asInEditor?.(result) ?? result }
    }
    // Joined by hand, as the spread below would otherwise lose the warnings that the engine itself
    // gave.
    const warnings = [...(result.warnings ?? []), ...work.warnings]
    return { status: 'success', summary, data: { ...result, warnings } }
  }
  const files: object[] = []
  // One after the other, so that at the first failure the list holds exactly the files that went
  // in before it.
  for (const words of work.imports) {
    const output = await runEngineLine(words, engine)
    if (!output.ok) return failureOf(output, files)
    files.push({ status: 'imported', ...resultOf(output) })
  }
  return { status: 'success', summary: `Imported ${counted(files.length, 'file')}.`, data: { files } }
}

function outcomeOf(output: EngineOutput): Outcome {
  if (!output.ok) return failureOf(output)
  const { summary, changed, changedItemIds, receipt: data, images } = resultOf(output) as Partial<ToolAnswer>
  const [image] = images ?? []
  // Only an explicit changed: false makes a no-op; an answer without that field counts as a
  // success.
  return {
    status: changed === false ? 'no-op' : 'success',
    summary: summary ?? 'Done.',
    ...(changedItemIds && { changedItemIds }),
    ...(data !== undefined && { data }),
    ...(image && { images: [image] }),
  }
}

/** Names what had succeeded before. */
function failureOf({ error }: EngineOutput, done: readonly object[] = []): Outcome {
  const summary = error?.message ?? 'The engine refused it.'
  const details = error?.details as object | undefined
  if (done.length === 0) return { status: 'error', summary, data: details }
  return { status: 'error', summary, data: { done, ...details } }
}

/**
 * Drops the envelope and keeps the payload: { ok: true, command: 'x', out: 'a.png' } becomes {
 * out: 'a.png' }.
 */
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
  // optional() accepts undefined but not null, so a null plan is turned into undefined and reads
  // as no plan instead of a broken one.
  const plan = projectPlanSchema.optional().safeParse(stored ?? undefined)
  if (plan.success) return { status: 'success', ...describePlan(plan.data, settings.prices, options) }
  const summary = "The project's plan could not be read; open the project in Quobrix to repair it."
  return { status: 'error', summary }
}
