import { newId } from '@/base/ids'
import { CurrentProjectStore } from '@/document/core/project-store'
import { runAgentEdit } from '@/executor/core/edit-transaction'
import { runToolUnattended } from '@/executor/core/unattended-tool'
import { operationFamily, workingCanvas } from '@/executor/edits/families'
import type { HarnessApi, ProjectInput, ReceiptAnswer, Refusal } from '../records'
import { editedProject, loadHarnessProject } from './load-project'
import { answerRefusals } from './refusals'

type Answer = Promise<(ReceiptAnswer & { ok: true }) | Refusal>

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
      apply(operation, canvas, { notes: [], data: {} })
      return {}
    })
    return answerWith({ summary, changed })
  })
}

async function editWithTool(input: ProjectInput, tool: string, args: object): Answer {
  const { project } = await loadHarnessProject(input)
  return answerRefusals(async (): Answer => {
    const { receipt } = await runToolUnattended(tool, args, project.id || 'project')
    return answerWith(receipt)
  })
}

function answerWith(receipt: object): ReceiptAnswer & { ok: true } {
  return { ok: true, project: editedProject(CurrentProjectStore.getState().currentProject!), receipt }
}
