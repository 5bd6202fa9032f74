/*
 * Drives the generation panel: it loads the models, checks and sends a draft, and fills a draft
 * from a request or an earlier job. Drafts, jobs and the catalogue live in GenerationStore, while
 * this module itself keeps only the load under way and the last request without a clear answer.
 * generateDraft needs a loaded catalogue to find its model; openGenerationRequest loads it first.
 */
import { newId } from '@/base/ids'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { findTrackForMedia } from '@/editing/clips/placement'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import type { MediaGenerationRequest } from '../records'
import { requestMediaGeneration } from './generation-jobs'
import { importGenerationOutput } from './generation-outputs'
import { buildGenerationRequest, inputName } from './generation-request'
import { requestCatalogue } from './generation-service'
import {
  addGenerationReferences,
  clearDraftReferences,
  draftModel,
  findJob,
  GenerationStore,
  isAvailable,
  selectDraftModel,
  setDraftParam,
} from './generation-store'
import { isRefusal } from './hosted-requests'
import { placementAtPlayhead } from './place-result'
import type {
  GenerationDraft,
  GenerationIssue,
  GenerationJob,
  GenerationMode,
  GenerationModel,
  GenerationOutput,
  GenerationRequest,
} from './records'

/**
 * An empty list of issues means that there is no model to check against.
 */
export type DraftEvaluation =
  | { ok: true; request: GenerationRequest; credits: number }
  | { ok: false; issues: readonly GenerationIssue[] }

/** How long a still stands on the timeline. */
const STILL_SECONDS = 3
/**
 * For video or sound whose request names no positive length.
 */
const USUAL_SECONDS = 5

let loading: Promise<void> | null = null
/** A request without an answer: the same one goes on under its operation id. */
let unconfirmed: { content: string; operationId: string } | null = null

/** Never rejects: the store tells what went wrong. `force` asks the service again. */
export function loadCatalogue({ force = false } = {}): Promise<void> {
  // Callers share a load that is under way, even with `force`, so two never race to write the
  // catalogue.
  if (loading) return loading
  if (!force && GenerationStore.getState().catalogStatus === 'ready') return Promise.resolve()
  GenerationStore.setState({ catalogStatus: 'loading', catalogError: null })
  loading = requestCatalogue()
    .then(
      ({ models }) => GenerationStore.setState({ catalog: models, catalogStatus: 'ready' }),
      (error) => {
        const catalogError = errorText(error as Error, translate('editor.generate.modelsFailed'))
        GenerationStore.setState({ catalogStatus: 'error', catalogError })
      },
    )
    .finally(() => {
      loading = null
    })
  return loading
}

export function evaluateDraft(
  model: GenerationModel | undefined,
  { prompt, params, references }: GenerationDraft,
): DraftEvaluation {
  if (!model) return { ok: false, issues: [] }
  // Only the number of files per input goes into the check: two files under one key become 2.
  const inputs = Object.fromEntries(Object.entries(references).map(([key, files]) => [key, files.length]))
  const built = buildGenerationRequest(model, { prompt: model.prompt && prompt, params, inputs })
  return 'issues' in built ? { ok: false, issues: built.issues } : { ok: true, ...built }
}

/** Sends the draft. The result lands at the playhead as it stands now; the answer is the key of its task. */
export async function generateDraft(mode: GenerationMode): Promise<string | null> {
  const model = draftModel(mode)
  const draft = GenerationStore.getState().drafts[mode]
  const evaluation = evaluateDraft(model, draft)
  if (!model || !evaluation.ok) return null
  const { request } = evaluation
  const references = Object.entries(draft.references)
  // Identifies a draft by its request and the ids of its files, in order, so swapping a file makes
  // it a different one.
  const content = JSON.stringify([
    request,
    references.map(([key, files]) => [key, files.map(({ id }) => id)]),
  ])
  // Sending an unchanged draft after a lost answer reuses the id, so it counts as the same
  // operation. Any change gets a new id.
  const operationId = unconfirmed?.content === content ? unconfirmed.operationId : newId()
  unconfirmed = { content, operationId }
  const { kind } = model.output
  // A missing setting gives NaN, which fails the test below, so an image gets 3 seconds and
  // anything else 5. A setting of '8' gives 8.
  const length = Number(request.params[model.pricing.durationParam ?? 'duration'])
  const placement = placementAtPlayhead({
    kind,
    label: model.name,
    tool: 'generate_media',
    seconds: length > 0 ? length : kind === 'image' ? STILL_SECONDS : USUAL_SECONDS,
  })
  const track = findTrackForMedia(kind, placement.fromFrame, placement.durationInFrames)
  try {
    // All files are sent, but only those that came from an asset are listed in `references`, since
    // the others have no media id.
    await requestMediaGeneration({
      model,
      request,
      operationId,
      files: new Map(references.map(([key, files]) => [key, files.map(({ file }) => file)])),
      references: references.flatMap(([input, files]) =>
        files.flatMap(({ mediaId }) => (mediaId ? [{ input, mediaId }] : [])),
      ),
      placement: { ...placement, trackId: track?.id ?? null },
    })
    unconfirmed = null
    return operationId
  } catch (error) {
    // A refusal settles the matter, so the next try is a new operation. After other errors the id
    // is kept, as the request may have arrived.
    if (isRefusal(error)) unconfirmed = null
    throw error
  }
}

/** Prepares the panel for a task, and answers with what did not go into it. `picture` is no asset yet. */
export async function openGenerationRequest(
  request: MediaGenerationRequest,
  picture?: { input: string; file: File },
): Promise<string[]> {
  const { mode, prompt, params = {}, attachments } = request
  await loadCatalogue()
  // The picture's input counts as well, so that the model chosen can take it.
  const inputs = [...attachments, ...(picture ? [picture] : [])].map(({ input }) => input)
  const model = chooseModel(request, inputs)
  if (!model) return [translate('editor.generate.noModel')]
  const { setMode, patchDraft } = GenerationStore.getState()
  setMode(mode)
  // Files left from an earlier draft go first, so they do not mix with those added below.
  clearDraftReferences(mode)
  selectDraftModel(mode, model.id)
  if (prompt !== undefined) patchDraft(mode, { prompt })
  for (const [key, value] of Object.entries(params)) setDraftParam(mode, key, value)
  if (picture) await addGenerationReferences(mode, picture.input, [picture.file])
  const issues: string[] = []
  for (const { input: key, mediaId } of attachments) {
    const input = model.inputs.find((known) => known.key === key)
    const name = inputName(input ?? { key, kind: 'image', max: 0 })
    const file = await readAsset(mediaId)
    if (!file) {
      issues.push(translate('editor.generate.unreadableFile', { input: name }))
      continue
    }
    // A caught error leaves `added` undefined, not 0, so a file that fails gets one message and
    // not a second one below.
    const added = await addGenerationReferences(mode, key, [file], mediaId).catch(
      (error: Error) => void issues.push(errorText(error)),
    )
    if (added === 0) issues.push(translate('editor.generate.unfitFile', { model: model.name, input: name }))
  }
  return issues
}

/** Takes the prompt, the settings and the files of a job into the draft of its mode. */
export function reuseJob({ modality, modelId, prompt, references }: GenerationJob): Promise<string[]> {
  return openGenerationRequest({ mode: modality, modelId, prompt, attachments: [...references] })
}

/** Into the Assets of the open project, unless it lies there already. */
export async function importOutput(job: GenerationJob, output: GenerationOutput): Promise<MediaMetadata> {
  const { currentProjectId, mediaById } = MediaLibraryStore.getState()
  // The `imported` ids are trusted only in the job's own project; in another one the output is
  // imported again. The job is read afresh from the store, as the one passed in may be older.
  const isOwn = job.projectId === currentProjectId
  const known = isOwn && mediaById[findJob(job.id)?.imported[output.index] ?? '']
  return known || importGenerationOutput(job, output, output.index, currentProjectId)
}

/** The named one, else the first that takes all the files. */
function chooseModel(
  { mode, modelId }: MediaGenerationRequest,
  wanted: readonly string[],
): GenerationModel | undefined {
  const ofMode = GenerationStore.getState().catalog.filter(({ modality }) => modality === mode)
  // A named model is returned even if it cannot take all the files; openGenerationRequest then
  // reports those that did not fit.
  if (modelId !== undefined) return ofMode.find(({ id }) => id === modelId)
  const fitting = ofMode.filter(({ inputs }) =>
    wanted.every((input) => inputs.some(({ key }) => key === input)),
  )
  // Prefers a model that is available, but falls back to one that fits and is not, so the panel
  // still has something to show.
  return fitting.find(isAvailable) ?? fitting[0]
}

/**
 * Null covers both an unknown asset and a failed read, so one bad attachment does not stop the
 * others. The new File carries the name and type from the library.
 */
async function readAsset(mediaId: string): Promise<File | null> {
  const media = MediaLibraryStore.getState().mediaById[mediaId]
  if (!media) return null
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const file = await mediaLibraryService.getMediaFile(media).catch(() => null)
  return file && new File([file], media.fileName, { type: media.mimeType })
}
