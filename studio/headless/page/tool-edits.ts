/*
 * Runs the studio's tools on a project without a person present. The central function loads the
 * project, runs the named tool with the request's media and files served as a workspace, and
 * returns the changed project when the tool is an edit. The shader, graphic and paint edits are
 * thin wrappers that build the tool's arguments and reshape its answer into a receipt. The project
 * must be loaded before the tool runs, because the tool works on the loaded state.
 */
import { capabilityNames, effectOf, type ToolName } from '@quobrix/agent-core/tools/names'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { refuseInvalid } from '@/executor/core/errors'
import { openTimeline, resolveTimeline } from '@/executor/core/timelines'
import { makeMusicUnattended, runToolUnattended } from '@/executor/core/unattended-tool'
import { storedResultId } from '@/storage/workspace/vision-format'
import type { EngineRefusal, HarnessApi, ProjectInput, ReceiptAnswer, ToolAnswer } from '../records'
import { changedProject, loadHarnessProject } from './load-project'
import { answerRefusals } from './refusals'
import { prefetchScenes } from './scene-resources'
import { withServedWorkspace } from './served-workspace'
import { matteKeysOf } from './subject-mattes'

const WORKED_OUT_IN_STUDIO =
  'Mattes, fills and depth maps are worked out by the studio: open the project there once. Until they are stored, pictures and renders go without them and warn of it.'

type Answer<Done = ReceiptAnswer> = Promise<(Done & { ok: true }) | EngineRefusal>

/** Runs a tool as the studio does once the person has agreed. */
export async function editorTool({
  tool: name,
  args,
  sequence,
  workspaceFiles: files,
  ...input
}: Parameters<HarnessApi['editorTool']>[0]): Answer<ToolAnswer> {
  // Not awaited: the scenes start to load while the project is being read.
  prefetchScenes(input.scenes)
  const { project } = await loadHarnessProject(input)
  const run = async (): Promise<ToolAnswer> => {
    // An unknown name is refused in here, not before, so that the error passes through
    // answerRefusals.
    const tool = toolNamed(name)
    if (sequence !== undefined) openTimeline(resolveTimeline(sequence))
    // Taken before the tool runs. Comparing with it afterwards limits the note to results that
    // this edit newly needs, and leaves out those the project was already waiting for.
    const known = new Set(matteKeysOf(project).map(storedResultId))
    const { data, ...done } = await runToolUnattended(tool, args, project.id || 'project')
    const answer = { ...done, receipt: data }
    // Other tools return no project, which is why callers that need one have to name an editing
    // tool.
    if (effectOf(tool) !== 'edit') return answer
    const changed = changedProject()
    const needsStudio = matteKeysOf(changed).some((place) => !known.has(storedResultId(place)))
    const notes = [...(needsStudio ? [WORKED_OUT_IN_STUDIO] : []), ...wayInto(done.opened)]
    return { ...answer, project: changed, summary: [done.summary, ...notes].join(' ') }
  }
  return answerRefusals(async (): Answer<ToolAnswer> => {
    const { answer, written } = await withServedWorkspace({ media: input.media, files }, run)
    return { ok: true, ...answer, written }
  })
}

/** A project file has no tab that stays open for the next command. */
function wayInto(opened: string | null | undefined): string[] {
  if (!opened) return []
  const { name } = getTimelineForComposition(opened)
  return [`Name it in later commands: --sequence "${outsideText(name)}".`]
}

function toolNamed(name: string): ToolName {
  const tool = capabilityNames.find((known) => known === name)
  if (tool) return tool
  // The closest known name is offered only if there is one.
  const meant = nearest(name, capabilityNames)
  return refuseInvalid(`There is no tool "${name}".${meant ? ` Did you mean ${meant}?` : ''}`)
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
  const operations = [{ type: 'set_html_paint', itemIds, graphicItemId }]
  const args = { summary: 'Paint with a graphic', operations }
  const answer = await editorTool({ ...input, tool: 'edit_timeline', args })
  if (!answer.ok) return answer
  const { project, summary, details, changed = true } = answer
  // The project is set only on the edit path of editorTool, so the assertion relies on
  // edit_timeline counting as an edit. The first detail describes the single operation better than
  // the general summary, which stands in when there are no details.
  return { ok: true, project: project!, receipt: { summary: details[0] ?? summary, changed } }
}

async function editWithTool(input: ProjectInput, tool: string, args: object): Answer {
  const answer = await editorTool({ ...input, tool, args })
  // A refusal is passed on unchanged. The project assertion holds only for tools whose effect is
  // an edit.
  return answer.ok ? { ok: true, project: answer.project!, receipt: answer.receipt ?? {} } : answer
}
