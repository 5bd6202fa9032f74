/*
 * Lists the hosted generation models and takes one media generation from a request to imported
 * assets. A call first looks for an earlier generation under its operation id and resumes it if
 * the request matches; otherwise it checks the inputs, asks for approval and submits. It then
 * polls until the generation ends or the wait budget is spent, and imports the outputs of a
 * completed one. The operation id ties the steps together: it is the idempotency key of the job
 * records written while waiting and after importing.
 */
import { isSameData } from '@quobrix/agent-core/plain-data'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { waitFor } from '@/base/hosted-api'
import { createLogger } from '@/base/logger'
import { hostedServiceToolError, refuseInvalid, ToolCallError } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import { redactErrorMessage } from '@/executor/core/receipts'
import type { Approval, HandlerContext, ToolResult } from '@/executor/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { isActive, recordedRequest, recordGenerationJob, requestMediaGeneration } from './generation-jobs'
import { outputAttribution, outputFile } from './generation-outputs'
import { buildGenerationRequest, inputName, tellGenerationIssues } from './generation-request'
import { downloadOutput, findGeneration, readGeneration, requestCatalogue } from './generation-service'
import { isAvailable } from './generation-store'
import { checkReferenceImage } from './picture-limits'
import type { GenerationModel, GenerationSetting, GenerationView } from './records'

/**
 * Ten minutes are 600,000 ms, so with a pause of 3,000 ms there are at most about 200 polls. The
 * budget is tested only before each pause, so the last pause and read can run a little past it.
 */
const WAIT_BUDGET_MS = 10 * 60_000
const POLL_MS = 3_000

const log = createLogger('AgentGeneration')

/**
 * One reference asset that has passed the checks against the model. The input is the key of a
 * model input, and several entries may share it when that input is given more than one file.
 */
interface InputFile {
  input: string
  media: MediaMetadata
  file: File
}

export async function listGenerationModels(
  { args: { modality } }: ToolCall<'list_generation_models'>,
  { signal }: HandlerContext,
): Promise<ToolResult> {
  const { rateCardVersion, models } = await requestCatalogue(signal)
  // Without a modality the filter lets all models through. Unavailable ones stay in the list too,
  // and are told apart by the available field of their description.
  const shown = models.filter((model) => !modality || model.modality === modality)
  return {
    summary: `${shown.length} generation models${modality ? ` for ${modality}` : ''}. Prices are credits per unit; generate_media reviews the exact total.`,
    data: { rateCardVersion, models: shown.map(describeGenerationModel) },
  }
}

/** One operation id, one generation: a later call with it only waits on. */
export async function generateMedia(
  { args }: ToolCall<'generate_media'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const request = args
  const { operationId, modelId } = request
  const { signal, onProgress, assertCurrent } = context
  const { models } = await requestCatalogue(signal)
  const model = models.find(({ id }) => id === modelId)
  if (!model) refuseInvalid(`No generation model ${modelId}. Choose one from list_generation_models.`)
  // The lookup comes before any submission, because a hit replaces both the approval and the
  // request to start. An id without a generation gives a falsy value and leads to a new one.
  const earlier = await findGeneration(operationId, signal)
  assertCurrent()
  // The comparison must precede the wait, or the outputs of some other request would be imported
  // as the answer to this one.
  if (earlier) refuseOtherRequest(model, request, earlier)
  if (earlier) onProgress(`Resuming ${model.name}`)
  // Approval is asked for inside the submission, so a resumed generation goes straight to waiting
  // without asking again.
  const started = earlier ?? (await submitAgentGeneration(model, request, context))
  const view = await awaitAgentGeneration(model, request, started, context)
  // Still active here means that the wait budget ran out, not that something failed. It is a
  // normal result, so the caller can repeat the call with the same id and go on waiting.
  if (isActive(view)) {
    return {
      summary: `${model.name} is still ${view.status}. It keeps running, and the editor adds the result to Assets when it finishes. Call generate_media again with the same operationId to keep waiting; it will not charge again.`,
      data: { operationId, generationId: view.id, status: view.status },
    }
  }
  // The generation has ended without completing, so there are no outputs to import and the call
  // fails with the service's own reason where it gave one.
  if (view.status !== 'completed') {
    const reason = view.error?.message ?? 'The generation did not complete.'
    throw new ToolCallError(
      'error',
      `${reason} Credits for this request were refunded. No timeline edit was made.`,
    )
  }
  const assets = await importOutputs(model, request, view, context)
  const { creditsCharged, creditsRefunded } = view
  return {
    summary: `${model.name} finished: ${counted(assets.length, `${model.output.kind} asset`)} imported and verified in Assets. Review them and use insert_media to place.`,
    data: {
      operationId,
      generationId: view.id,
      modelId,
      creditsCharged,
      creditsRefunded,
      assets,
      timelineChanged: false,
    },
  }
}

/** An id that stands for another generation would give its outputs for an answer. */
function refuseOtherRequest(
  model: GenerationModel,
  { operationId, prompt, params, references }: ToolArgs<'generate_media'>,
  earlier: GenerationView,
): void {
  // With no recorded request to compare, only the model id decides further down whether the two
  // generations are the same.
  const recorded = recordedRequest(operationId, earlier)
  const inputs: Record<string, number> = {}
  // Counts the references by input key: two for a key named image and one for mask give { image:
  // 2, mask: 1 }. The request builder takes these numbers, not the files.
  for (const { input } of references) inputs[input] = (inputs[input] ?? 0) + 1
  // The new arguments go through the same builder as a submission, so a built request is compared
  // with the recorded one instead of the raw arguments. If building reports issues, asked stays
  // undefined and counts as an empty prompt with no settings.
  const built = recorded && buildGenerationRequest(model, { prompt, params, inputs })
  const asked = built && 'request' in built ? built.request : undefined
  const isSame =
    earlier.modelId === model.id &&
    (!recorded ||
      ((asked?.prompt ?? '') === recorded.prompt && isSameData(asked?.params ?? {}, recorded.params)))
  if (isSame) return
  refuseInvalid(
    `The operationId ${operationId} belongs to a generation with another model, prompt or settings. Repeat that request to resume it, or take a new id.`,
  )
}

/**
 * Runs all checks that can refuse the request before it asks for approval, and starts nothing
 * until approval is given. The returned view is the starting point for the polling.
 */
async function submitAgentGeneration(
  model: GenerationModel,
  { operationId, prompt, params, references }: ToolArgs<'generate_media'>,
  { signal, assertCurrent, approveService, onProgress }: HandlerContext,
): Promise<GenerationView> {
  if (!isAvailable(model)) refuseInvalid(`${model.name} is unavailable right now. Choose another model.`)
  // Files are read before the approval, so a missing or unsuitable asset is refused before anyone
  // is asked to spend credits, and the approval can name the files.
  const attached = await generationReferenceFiles(model, references, signal)
  const files = new Map<string, File[]>()
  // Groups the files by input key and keeps the order of the references within each key. The next
  // line reduces the groups to counts, for example two files under one key to the number 2.
  for (const { input, file } of attached) files.set(input, [...(files.get(input) ?? []), file])
  const inputs = Object.fromEntries(Array.from(files, ([input, { length }]) => [input, length]))
  const built = buildGenerationRequest(model, { prompt, params, inputs })
  if ('issues' in built) return refuseInvalid(tellGenerationIssues(built.issues))
  const { request, credits } = built
  // Checked on both sides of the approval, since the state may change while the files are read and
  // again while an answer is awaited.
  assertCurrent()
  await approveService({
    credits,
    summary: `Generate with ${model.name}: ${counted(credits, 'credit')}`,
    details: generationApprovalDetails(model, request, attached, { operationId, credits }),
  })
  assertCurrent()
  onProgress(`Starting ${model.name}`)
  // The job starts with waiting set, because this call follows it from here on. The operation id
  // goes along, so a retry after a lost answer can be matched to the same generation.
  const work = { model, request, files, references: sentReferences(references), operationId, waiting: true }
  try {
    return await requestMediaGeneration(work, signal)
  } catch (error) {
    // Runs before the error is translated, so that a call which is no longer current ends for that
    // reason and not with a message about the service.
    assertCurrent()
    throw generationRequestError(error, operationId)
  }
}

/**
 * Resolves the references one after another and stops at the first that fails, so the result holds
 * either all of them in their given order or nothing.
 */
async function generationReferenceFiles(
  { name, inputs }: GenerationModel,
  references: ToolArgs<'generate_media'>['references'],
  signal: AbortSignal,
): Promise<InputFile[]> {
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const files: InputFile[] = []
  for (const { input: key, assetId } of references) {
    const input = inputs.find((known) => known.key === key)
    if (!input) {
      // A model that takes no inputs gives an empty list, which the message shows as none.
      const known = inputs.map((one) => one.key).join(', ') || 'none'
      return refuseInvalid(`${name} has no ${key} input. Use one of: ${known}.`)
    }
    const media = MediaLibraryStore.getState().mediaById[assetId]
    if (!media) return refuseInvalid(`Asset ${assetId} is not in this project. Inspect Assets first.`)
    const { fileName, mimeType } = media
    // The kind is matched as the first half of the media type: an image input accepts image/png
    // and refuses video/mp4. The slash keeps a longer type name with the same beginning from
    // matching.
    if (!mimeType.startsWith(`${input.kind}/`)) {
      refuseInvalid(
        `${input.label ?? inputName(input)} needs a ${input.kind} asset; ${outsideText(fileName)} is ${mimeType}.`,
      )
    }
    signal.throwIfAborted()
    // A read that throws becomes null, so it ends in the same advice to relink as a source that is
    // simply absent.
    const source = await mediaLibraryService.getMediaFile(media).catch(() => null)
    if (!source)
      return refuseInvalid(`The source of ${outsideText(fileName)} could not be read. Relink it first.`)
    const problem = checkReferenceImage(input, media)
    if (problem) refuseInvalid(problem)
    // The new File carries the name and media type from the library record, so what is sent agrees
    // with what the type check above has accepted.
    files.push({ input: key, media, file: new File([source], fileName, { type: mimeType }) })
  }
  return files
}

function generationApprovalDetails(
  { name, vendor }: GenerationModel,
  { prompt, params }: { prompt?: string; params: Record<string, unknown> },
  files: readonly InputFile[],
  { operationId, credits }: { operationId: string; credits: number },
): Approval['details'] {
  // The approval has to show what leaves the project: the prompt, the file names, the settings and
  // the price. Parts that are missing are dropped, so a prompt without files gives no trailing
  // separator.
  const names = files.map(({ media }) => outsideText(media.fileName)).join(', ')
  const attached = files.length > 0 ? ` and ${counted(files.length, 'project image')} (${names})` : ''
  const sent = prompt ? `this ${prompt.length}-character prompt` : 'no prompt'
  return [
    fact('text', `Send ${sent}${attached} to the Quobrix generation service for ${name} by ${vendor}.`, {
      text: [prompt, names].filter(Boolean).join(' · '),
    }),
    ...(prompt ? [`Prompt: ${prompt}`] : []),
    fact(
      'model',
      `Settings: ${JSON.stringify(params)}. Charged ${credits} credits once; failures are refunded.`,
      { name },
    ),
    `Generation request: ${operationId}. Reuse this exact ID for retries or to keep waiting; it never charges twice.`,
    'Import the finished outputs into this account-owned project Assets. No timeline placement, source changes or undo entry.',
  ]
}

/** Until it ends, or for about ten minutes; then it goes on in the background. */
async function awaitAgentGeneration(
  { name }: GenerationModel,
  request: ToolArgs<'generate_media'>,
  started: GenerationView,
  { signal, onProgress, assertCurrent }: HandlerContext,
): Promise<GenerationView> {
  const end = Date.now() + WAIT_BUDGET_MS
  let view = started
  // Writes the latest view under the same job each time. It reads the variable view when called,
  // so the record in the finally block holds the last state that was read, even after an error.
  const record = (waiting: boolean) => recordGenerationJob({ ...jobFields(request), view, waiting })
  record(true)
  try {
    while (isActive(view) && Date.now() < end) {
      const { status, queuePosition = 0 } = view
      // A queued job with position 2 shows " (2 ahead)". A missing position counts as 0 and adds
      // nothing, as does any other status.
      const ahead = status === 'queued' && queuePosition > 0 ? ` (${queuePosition} ahead)` : ''
      onProgress(`${name}: ${status}${ahead}`)
      // The pause takes the signal, so a stop need not wait for the next poll. The view is read
      // again only after the check that follows.
      await waitFor(POLL_MS, signal)
      assertCurrent()
      view = await readGeneration(view.id, signal)
    }
    return view
  } catch (error) {
    assertCurrent()
    throw generationRequestError(error, request.operationId)
  } finally {
    // Waiting stays set only for a completed generation, because this call goes on to import its
    // outputs. After a timeout, a failure or an error it is cleared, since this call no longer
    // follows the job.
    record(view.status === 'completed')
  }
}

/**
 * Imports one output at a time, in the order of the view. An error stops the rest, but the outputs
 * imported so far are still recorded.
 */
async function importOutputs(
  model: GenerationModel,
  request: ToolArgs<'generate_media'>,
  view: GenerationView,
  { signal, onProgress, assertCurrent, importAsset }: HandlerContext,
): Promise<unknown[]> {
  // Maps the index of an output to its asset id. It is kept outside the try block so that the
  // finally block can see a partial import.
  const imported: Record<number, string> = {}
  const assets: { assetId: string }[] = []
  try {
    for (const output of view.outputs) {
      const { index } = output
      onProgress(`Importing result ${index + 1} of ${view.outputs.length}`)
      const blob = await downloadOutput(view.id, output, signal)
      const { data } = await importAsset(
        outputFile(model.id, view.id, index, blob),
        outputAttribution(view.id, index, model),
      )
      const { asset } = data as { asset: { assetId: string } }
      assets.push(asset)
      // Noted before the check on the next line: the asset is already in the library, and if that
      // check throws, the job record must still know of it.
      imported[index] = asset.assetId
      assertCurrent()
    }
    return assets
  } finally {
    // Runs on success and on failure. If the third of four outputs cannot be downloaded, the
    // record lists the first two.
    recordGenerationJob({ ...jobFields(request), view, imported })
  }
}

/**
 * The fields that tie a job record to its request. They are derived from the arguments alone, so
 * each record of one call carries the same key, prompt and references.
 */
function jobFields({ prompt = '', operationId, references }: ToolArgs<'generate_media'>) {
  return { prompt, idempotencyKey: operationId, references: sentReferences(references) }
}

/**
 * Job records name an asset mediaId where the tool arguments say assetId; the submission and the
 * later records share this translation.
 */
function sentReferences(references: ToolArgs<'generate_media'>['references']) {
  return references.map(({ input, assetId }) => ({ input, mediaId: assetId }))
}

function generationRequestError(error: unknown, operationId: string): ToolCallError {
  // Such an error already has wording meant for the caller, so it passes through unchanged.
  if (error instanceof ToolCallError) return error
  const detail = redactErrorMessage(error)
  log.warn('Agent generation did not confirm', { operationId, detail })
  // Without a status, or with status 0, there was no answer, and the generation may be running all
  // the same. An error with status 402, by contrast, is offered to the translation of service
  // errors first.
  const isUnanswered = !(error instanceof Error) || !('status' in error) || error.status === 0
  const refusal = isUnanswered ? null : hostedServiceToolError(error, 'Generation', 'generation')
  // If that translation gives nothing, the outcome counts as unconfirmed too. The detail loses its
  // final full stop because it is put in brackets inside a sentence.
  return (
    refusal ??
    new ToolCallError(
      'error',
      `Generation completion could not be confirmed (${detail.replace(/\.$/, '')}). It may still finish and charge credits. Retry with the same operationId ${operationId} to resume without a second charge; no timeline edit was made.`,
    )
  )
}

function describeGenerationModel(model: GenerationModel) {
  const { id, modality, name, vendor, description, tier, unavailableReason, pricing } = model
  const { output, expectedSeconds, prompt, params, inputs } = model
  // The reason is left out when undefined instead of being sent empty. Availability is worked out
  // by the same function that guards a submission, so the list and the refusal agree.
  return {
    id,
    modality,
    name,
    vendor,
    description,
    tier,
    available: isAvailable(model),
    ...(unavailableReason !== undefined && { unavailableReason }),
    price: pricing,
    output,
    expectedSeconds,
    prompt,
    params: params.map(describeSetting),
    inputs,
  }
}

/**
 * Spreading false adds no field, so each setting shows only what applies to it: a choice its
 * values, a bounded one its range. The default is compared with undefined, so 0 and false are
 * still listed.
 */
function describeSetting(setting: GenerationSetting) {
  const { key, type, label, default: standard, ignoredWithInputs } = setting
  return {
    key,
    type,
    label,
    ...(type === 'choice' && { values: setting.options.map(({ value }) => value) }),
    ...('min' in setting && { min: setting.min, max: setting.max }),
    ...(standard !== undefined && { default: standard }),
    ...(ignoredWithInputs && { ignoredWithInputs }),
  }
}
