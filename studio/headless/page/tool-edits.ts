import { newId } from '@/base/ids'
import { runAgentEdit } from '@/executor/core/edit-transaction'
import { registerToolHandlers } from '@/executor/core/tool-handlers'
import { makeMusicUnattended, runToolUnattended } from '@/executor/core/unattended-tool'
import { operationFamily, workingCanvas } from '@/executor/edits/families'
import { emptyOutcome } from '@/executor/edits/operation-family'
import { storedResultId } from '@/storage/workspace/vision-format'
import type { HarnessApi, ProjectInput, ReceiptAnswer, Refusal, ToolAnswer } from '../records'
import { changedProject, loadHarnessProject } from './load-project'
import { answerRefusals } from './refusals'
import { matteKeysOf } from './subject-mattes'

registerToolHandlers({
  set_graphic_inputs: async (...call) =>
    (await import('@/creation/graphics/set-graphic-inputs')).setGraphicInputs(...call),
})

const WORKED_OUT_IN_STUDIO =
  'Mattes, fills and depth maps are worked out by the studio: open the project there once. Until they are stored, pictures and renders go without them and warn of it.'

type Answer<Done = ReceiptAnswer> = Promise<(Done & { ok: true }) | Refusal>

/** Runs an edit tool as the studio does once the person has agreed. */
export async function editorTool({
  tool,
  args,
  ...input
}: Parameters<HarnessApi['editorTool']>[0]): Answer<ToolAnswer> {
  const { project } = await loadHarnessProject(input)
  return answerRefusals(async (): Answer<ToolAnswer> => {
    const known = new Set(matteKeysOf(project).map(storedResultId))
    const done = await runToolUnattended(tool, args, project.id || 'project')
    const changed = changedProject()
    const needsStudio = matteKeysOf(changed).some((place) => !known.has(storedResultId(place)))
    const summary = needsStudio ? `${done.summary} ${WORKED_OUT_IN_STUDIO}` : done.summary
    return { ok: true, project: changed, ...done, summary }
  })
}

export function makeMusic({
  args,
}: Parameters<HarnessApi['makeMusic']>[0]): ReturnType<HarnessApi['makeMusic']> {
  return answerRefusals(() => makeMusicUnattended(args))
}

export function editShader({
  operations,
  summary = 'Edit shaders',
  ...input
}: Parameters<HarnessApi['editShader']>[0]): Answer {
  return editWithTool(input, 'edit_shader', { summary, operations })
}

export function setGraphicInputs({
  itemId,
  matte,
  track,
  words,
  beats,
  ...input
}: Parameters<HarnessApi['setGraphicInputs']>[0]): Answer {
  return editWithTool(input, 'set_graphic_inputs', { itemId, matte, track, words, beats })
}

export async function setHtmlPaint({
  itemIds,
  graphicItemId,
  ...input
}: Parameters<HarnessApi['setHtmlPaint']>[0]): Answer {
  await loadHarnessProject(input)
  return answerRefusals(async (): Answer => {
    const canvas = workingCanvas(null)
    const operation = { type: 'set_html_paint' as const, itemIds, graphicItemId }
    const { check, describe, apply } = operationFamily(operation.type)
    check(operation, 0, canvas)
    const summary = describe(operation)
    const { changed } = runAgentEdit(`quobrix:${newId()}`, summary, () => {
      apply(operation, canvas, emptyOutcome())
      return {}
    })
    return { ok: true, project: changedProject(), receipt: { summary, changed } }
  })
}

async function editWithTool(input: ProjectInput, tool: string, args: object): Answer {
  const answer = await editorTool({ ...input, tool, args })
  return answer.ok ? { ok: true, project: answer.project, receipt: answer.receipt } : answer
}
