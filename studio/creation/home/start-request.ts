/*
 * Makes a project from a composed request and settles how the request reaches the agent. If a
 * loose file holds speech, that footage shapes the project and is queued together with the
 * request. Otherwise the project gets a plain canvas, and any files or folder are queued for
 * import with the request. Only a request without material goes back to the caller. Chips travel
 * as lines of the prompt, while notes on the series, workflow or blueprint go into a separate
 * context.
 */
import type { EditGuard } from '@/base/abort-guard'
import type { CreationRequest, RunMode, SavedAgentRequest } from '@/conversation/records'
import { queuePendingRequest } from '@/conversation/requests/pending-request'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import type { FolderScan } from '@/storage/library/folder-scan'
import { writeCreationRecord } from '@/storage/workspace/project-files'
import { createProject, deleteProject } from '@/storage/workspace/project-list'
import type { RequestChips } from '../records'
import { BlueprintStore } from './blueprints'
import { newCreationRecord, savedRequestOf } from './creation-record'
import { holdsSpeech, prepareCreationFootage } from './footage'
import { findFramePreset } from './frame-presets'
import { keepLeftSetup } from './kept-setup'
import { writePromptChips } from './prompt-chips'
import { createFootageProject, makeProject, nameOfText } from './quick-tools'
import { builtInWorkflows } from './workflows'

export interface ComposedRequest {
  text: string
  chips: RequestChips
  runMode: RunMode
  agent: Pick<SavedAgentRequest, 'providers' | 'providerId' | 'modelId' | 'effort'>
  files: readonly FileSystemFileHandle[]
  folder: { name: string; scan: FolderScan } | null
}

/**
 * Makes the project of a request. The answer can go to the agent at once; null while the editor has material to
 * import first, after which it sends the request itself.
 */
export async function createRequestProject(
  composed: ComposedRequest,
  projectId: string,
  guard: EditGuard,
): Promise<SavedAgentRequest | null> {
  const { text, chips, files, folder } = composed
  // Put together before any project is made, so a blueprint that fails to load leaves no project
  // behind.
  const request = await requestOf(composed)
  // The first file with speech becomes the source. With a folder there is none, and all loose
  // files go along as supporting ones.
  const source = folder ? undefined : files.find(holdsSpeech)
  const preset = findFramePreset(chips.frame)
  // Both have the signature of `createProject`, so the two paths below needn't know whether they
  // make an episode.
  const create = chips.series ? await episodeCreator(chips.series.id, nameOfText(text)) : createProject
  if (source) {
    const clip = await prepareCreationFootage(await source.getFile())
    // The preset is spread last and replaces only the size: footage of 1920 × 1080 at 25 frames a
    // second with a preset of 1080 × 1920 becomes 1080 × 1920, still at 25.
    const projectSettings = { ...clip.projectSettings, ...(preset && sizeOf(preset)) }
    const supporting = files.filter((file) => file !== source)
    const options = { guard, id: projectId, supporting }
    await createFootageProject(create, { ...clip, projectSettings }, source, request, options)
    await keepLeftSetup(projectId, guard)
    return null
  }

  const frame = { ...DEFAULT_CANVAS, ...(preset && sizeOf(preset)) }
  await makeProject(create, nameOfText(text), frame, projectId, guard)
  await writeCreationRecord(projectId, newCreationRecord(request), guard)
  if (files.length === 0 && !folder) return savedRequestOf(request)
  let intakeId: string | undefined
  if (folder) {
    const { startFolderIntake } = await import('@/storage/library/folder-intake')
    const intake = startFolderIntake(projectId, folder.scan, folder.name, guard)
    // `discardProject` always throws, so `id` is read only from an intake that has really begun.
    intakeId = (await intake.catch((error) => discardProject(projectId, error))).id
  }
  // The intake may have taken a while, so the guard is asked again before the request is queued.
  guard.assertCurrent()
  queuePendingRequest(projectId, { request, supporting: [...files], ...(intakeId && { intakeId }) })
  await keepLeftSetup(projectId, guard)
  return null
}

/** What was made for a request that can't begin would be one more empty project with every try. */
async function discardProject(projectId: string, reason: unknown): Promise<never> {
  // A failed deletion is swallowed, so that the caller learns the reason for which the request
  // couldn't begin.
  await deleteProject(projectId, { permanent: true }).catch(() => {})
  throw reason
}

async function episodeCreator(seriesId: string, title: string): Promise<typeof createProject> {
  const { seriesEpisodeCreator } = await import('../series/series-episode')
  return seriesEpisodeCreator(seriesId, title)
}

async function requestOf({
  text,
  chips,
  runMode,
  agent,
  files,
  folder,
}: ComposedRequest): Promise<CreationRequest> {
  // Has to agree with the choice of `source` in `createRequestProject`, where a folder also rules
  // out footage.
  const hasFootage = !folder && files.some(holdsSpeech)
  // The series note comes before the starting point. If both are null the text is empty, and
  // neither context nor consent is set.
  const context = [await seriesBriefNote(chips), await startingPoint(chips)].filter(Boolean).join('\n')
  // Without footage the quickstart is `custom`, even if a workflow was chosen. With footage it is
  // the workflow's id, or is left out when there is no workflow chip.
  return {
    ...agent,
    prompt: writePromptChips(text, chips, runMode === 'plan'),
    runMode,
    ...(context && { context, consent: true }),
    ...(!hasFootage ? { quickstart: 'custom' } : chips.workflow && { quickstart: chips.workflow.id }),
  }
}

/** Where the agent finds the style of an episode. */
async function seriesBriefNote({ series }: RequestChips): Promise<string | null> {
  if (!series) return null
  const { EPISODE_STYLE_PATH } = await import('../series/series-files')
  return `This project is an episode of the series "${series.name}". Read ${EPISODE_STYLE_PATH}/series.md first.`
}

/** What the chosen workflow or blueprint tells the agent. */
async function startingPoint({ workflow, blueprint }: RequestChips): Promise<string | null> {
  // A workflow goes before a blueprint: with both chips set, the blueprint isn't loaded. A
  // workflow id that isn't built in adds no note.
  if (workflow) {
    const instructions = builtInWorkflows().find(({ id }) => id === workflow.id)?.request?.prompt
    return instructions ? `The workflow "${workflow.name}": ${instructions}` : null
  }
  const kept = blueprint && (await BlueprintStore.getState().load(blueprint.id))
  if (!kept) return null
  const { name, description, request, plan } = kept
  // Parts that the blueprint lacks drop out, so one with only a name gives a single line.
  return [
    `Start from the blueprint "${name}"${description ? `: ${description}` : '.'}`,
    request && `It was made for this request: ${request.prompt}`,
    plan && `Its plan, to be written anew for this one: ${JSON.stringify(plan)}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * Keeps a preset's other fields from being spread into the project's settings.
 */
function sizeOf({ width, height }: { width: number; height: number }) {
  return { width, height }
}
