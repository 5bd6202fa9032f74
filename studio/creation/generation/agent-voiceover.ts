/*
 * Produces a spoken narration as an audio asset, or starts an avatar video that renders in the
 * background. Both paths keep a task in the background registry under the operation id, and it is
 * this task that lets a repeated call go on without a second approval. A narration is awaited and
 * imported within the call, whereas an avatar video is only sent and then reported as rendering.
 * When a request fails, a clear refusal can free the id, while an unclear outcome keeps the task
 * for a retry.
 */
import { voiceoverCredits } from '@quobrix/agent-core/plan/figures'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { ApiError, apiErrorMessage } from '@/base/hosted-api'
import { lookUp } from '@/base/known-entries'
import { refuseInvalid, ToolCallError } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import type { HandlerContext, ToolResult } from '@/executor/records'
import {
  type AvatarArgs,
  avatarApproval,
  avatarRequestError,
  avatarWorkReceipt,
  findVoice,
  prepareAvatarRequest,
} from './avatar-request'
import { AVATAR_WORK, avatarWorkOf, startAvatarWork } from './avatar-work'
import { BackgroundTaskRegistry } from './background-tasks'
import { isRefusal } from './hosted-requests'
import { placementAtPlayhead } from './place-result'
import { SERVICE_PRICES } from './service-prices'
import { placementData } from './task-placement'
import {
  holdVoiceover,
  keepVoiceover,
  VOICEOVER,
  voiceoverAttribution,
  voiceoverFile,
} from './voiceover-work'
import { requestSpeech } from './voices'

/** Reads a script aloud into Assets, or has a presenter speak it in a video. */
export async function generateVoiceover(
  { args, scope }: ToolCall<'generate_voiceover'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const request = args
  return request.avatar
    ? makeAvatarVideo(request, request.avatar, scope.projectId, context)
    : narrate(request, scope.projectId, context)
}

async function narrate(
  { operationId, text = '', voiceId = '', language }: ToolArgs<'generate_voiceover'>,
  projectId: string,
  context: HandlerContext,
): Promise<ToolResult> {
  const { signal, assertCurrent, onProgress, importAsset } = context
  const voice = await findVoice(voiceId)
  assertCurrent()
  const speech = { text, voiceId, language }
  // The request is compared as a string, so the order of the keys in speech matters: changing it
  // would make an unchanged retry look like another script.
  const source = JSON.stringify(speech)
  const earlier = BackgroundTaskRegistry.get(operationId)
  if (earlier && earlier.data.source !== source) throw usedForAnother(operationId)
  // A retry with the same script skips the approval and the registration but still sends the
  // request below, under the same operation id.
  if (!earlier) {
    const credits = voiceoverCredits(text, SERVICE_PRICES.tts)
    await context.approveService({
      credits,
      summary: `Narrate with ${voice.name}: about ${counted(credits, 'credit')}`,
      details: [
        `Send this ${text.length}-character script to the Quobrix speech service, read by ${voice.name} (${language}). No project media is sent.`,
        fact('text', `Script: ${text}`, { text }),
        `Request: ${operationId}. Reuse this exact ID and the same script for retries; it never charges twice.`,
        'Import the finished audio into this account-owned project Assets. No timeline placement, source changes or undo entry.',
      ],
    })
    const data = { source, voice: voice.name }
    // Registered before the request goes out, so that a request whose answer is lost still has a
    // task under its id.
    BackgroundTaskRegistry.register({ key: operationId, kind: VOICEOVER, title: voice.name, projectId, data })
  }
  // The hold spans the request and the import, and the finally block releases it whichever way
  // they end.
  const release = holdVoiceover(operationId)
  try {
    onProgress(`Narrating with ${voice.name}`)
    const { audio, credits } = await requestSpeech({ ...speech, operationId, signal })
    assertCurrent()
    const imported = await importAsset(
      voiceoverFile(operationId, audio),
      voiceoverAttribution(operationId, voice.name),
    )
    // Called only once the import has returned, so a failed import does not mark the narration as
    // kept.
    keepVoiceover(operationId)
    return {
      summary: `${voice.name} read the script: the audio is in Assets. Place it with insert_media or place_audio.`,
      data: { ...(imported.data as object), operationId, creditsCharged: credits },
    }
  } catch (error) {
    // Only a task that this call registered is removed, and only on a refusal. After a lost answer
    // the task stays, because the speech may still be finished and a retry needs it.
    if (!earlier && isRefusal(error)) BackgroundTaskRegistry.remove(operationId)
    assertCurrent()
    throw voiceoverRequestError(error, operationId)
  } finally {
    release()
  }
}

function voiceoverRequestError(error: unknown, operationId: string): ToolCallError {
  if (error instanceof ToolCallError) return error
  // An error that is not from the API, or has status 0, says nothing about whether the speech was
  // made, so the message promises neither success nor failure.
  if (!(error instanceof ApiError) || error.status === 0) {
    return new ToolCallError(
      'error',
      `Voiceover completion could not be confirmed. If it finishes on the server, the editor adds it to Assets without a second charge; retrying the same operationId ${operationId} collects it too. No timeline edit was made.`,
    )
  }
  // The service reports the same conflict that narrate finds locally. This also covers an id for
  // which the registry here has no task.
  if (error.status === 409) return usedForAnother(operationId)
  const message = apiErrorMessage(error, 'The speech service refused the request.')
  // A fault behind the speech service is worth another try under a new id, whereas the other
  // refusals are reported as an invalid request.
  return error.body.code === 'UPSTREAM_ERROR'
    ? new ToolCallError('error', `${message} Any credits were returned. Try again with a new operationId.`)
    : new ToolCallError('invalid', `${message} Nothing was charged.`)
}

function usedForAnother(operationId: string): ToolCallError {
  return new ToolCallError(
    'error',
    `operationId ${operationId} was used for a different script or voice. Choose a new operationId for a changed request.`,
  )
}

async function makeAvatarVideo(
  args: ToolArgs<'generate_voiceover'>,
  avatar: AvatarArgs,
  projectId: string,
  { signal, assertCurrent, approveService, onProgress }: HandlerContext,
): Promise<ToolResult> {
  const { operationId } = args
  const request = await prepareAvatarRequest(args, avatar)
  assertCurrent()
  const { source, price } = request
  const title = `${source.presenter} · avatar`
  const earlier = BackgroundTaskRegistry.get(operationId)
  // A finished video is answered from its task, with no new approval or request.
  if (earlier?.status === 'completed') return avatarWorkReceipt(earlier)
  // A failed task keeps its id, so repeating the call cannot start it again; only a new id can.
  if (earlier?.status === 'failed') {
    refuseInvalid(
      `${title} failed: ${earlier.error?.message ?? 'the avatar service gave no reason.'} Choose a new operationId to try again.`,
    )
  }
  // The placement is worked out before the approval and stored with the task, so the frame that
  // was approved is the one the finished video gets, wherever the playhead has moved by then.
  if (!earlier) {
    const placement = placementAtPlayhead({
      kind: 'video',
      label: title,
      tool: 'generate_voiceover',
      seconds: price.seconds,
      fromFrame: avatar.atFrame,
    })
    await approveService(avatarApproval(operationId, request, placement.fromFrame))
    const data = { source: JSON.stringify(source), ...placementData(placement) }
    BackgroundTaskRegistry.register({ key: operationId, kind: AVATAR_WORK, title, projectId, data })
  }
  // Read back from the registry so that a new task and an earlier one take the same path from
  // here.
  const task = lookUp(BackgroundTaskRegistry, operationId)
  // No generation id means that the work is not known to have been sent, as after an interrupted
  // first call. Once it is there, a repeated call sends nothing and just reports that the video is
  // rendering.
  if (avatarWorkOf(task).generationId === undefined) {
    onProgress(`Sending ${source.presenter}’s script and portrait`)
    try {
      await startAvatarWork(operationId, signal)
    } catch (error) {
      // A refusal frees the id for a corrected request, even when an earlier call registered the
      // task. Other errors leave the task in place.
      if (isRefusal(error)) BackgroundTaskRegistry.remove(operationId)
      assertCurrent()
      throw avatarRequestError(error, operationId, price.voice !== undefined)
    }
  }
  return {
    summary: `${title} is rendering as background work and lands on the timeline by itself, once, on a new track. Do not wait for it or call again.`,
    data: { operationId, status: 'rendering', seconds: price.seconds, timelineChanged: false },
  }
}
