/*
 * Carries an avatar video from a registered task to a clip on the timeline. The task's data is the
 * shared state: it begins with `source` as JSON and gains `generationId` when the service accepts,
 * `videoUrl` when the render is done and `mediaId` after the import. Each step looks at which of
 * these exist, so work can be picked up again where it stopped. The task must be registered before
 * startAvatarWork is called.
 */
import { narrationSeconds } from '@quobrix/agent-core/plan/figures'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import {
  downloadBoundedMedia,
  fetchWithApiCredentials,
  hostedApiJson,
  requestVideoGeneration,
  requireSafeAddress,
} from '@/base/hosted-api'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { processMedia } from '@/media/workers/media-processor'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import type { BackgroundTask } from '../records'
import {
  type AvatarGeneration,
  type AvatarSource,
  type AvatarWork,
  avatarSourceSchema,
} from './avatar-records'
import { BackgroundTaskRegistry } from './background-tasks'
import { assertDownloaded, isRefusal, requireHostedAccount } from './hosted-requests'
import { placeTaskResult, showTaskResult } from './place-result'
import { loadPortrait } from './presenters'
import { requestSpeech } from './voices'

export const AVATAR_WORK = 'avatar'

const PATH = '/api/video/generations'
const MOST_VIDEO_BYTES = 512 * 1024 ** 2

/** Works between their start and the service's answer. */
const starting = new Set<string>()

/** Newest first. */
export async function listAvatarGenerations(signal?: AbortSignal): Promise<AvatarGeneration[]> {
  const { generations } = await hostedApiJson<{ generations: AvatarGeneration[] }>(
    PATH,
    { method: 'GET' },
    requireHostedAccount(),
    signal,
  )
  return generations
}

export function readAvatarGeneration(id: string, signal?: AbortSignal): Promise<AvatarGeneration> {
  return hostedApiJson(`${PATH}/${encodeURIComponent(id)}`, { method: 'GET' }, requireHostedAccount(), signal)
}

/**
 * An unchecked cast: `data` is typed loosely in the registry, so pass only tasks of this kind or
 * compare fields that may be missing.
 */
export function avatarWorkOf({ data }: BackgroundTask): AvatarWork {
  return data as unknown as AvatarWork
}

/** Voices the script, then asks for the video. The work's id keeps either from being charged twice. */
export async function startAvatarWork(workId: string, signal?: AbortSignal): Promise<void> {
  const task = BackgroundTaskRegistry.get(workId)
  if (task?.kind !== AVATAR_WORK) throw new Error(`No avatar work ${workId} to start.`)
  const source = avatarSourceSchema.parse(JSON.parse(avatarWorkOf(task).source))
  // Marks the point after which the service may have the request, which decides whether an abort
  // may still drop the task.
  let isSending = false
  starting.add(workId)
  try {
    const [portrait, speech] = await Promise.all([
      portraitOf(source.portrait),
      speechOf(workId, source.speech, signal),
    ])
    // The last chance to stop: the video request below is not given the signal.
    signal?.throwIfAborted()
    isSending = true
    // The work id is the idempotency key, so a start repeated after a lost answer names the same
    // request.
    const { id } = await requestVideoGeneration({
      audio: speech.file,
      durationSeconds: speech.seconds,
      avatar: portrait,
      resolution: source.resolution,
      account: requireHostedAccount(),
      idempotencyKey: workId,
    })
    const { key, kind, title, projectId } = task
    // Registering a known key merges the data, so `source` stays beside the new `generationId`,
    // and it also brings the next check forward.
    BackgroundTaskRegistry.register({ key, kind, title, projectId, data: { generationId: id } })
  } catch (error) {
    // Aborted before sending, the work is forgotten. After any other failure the task stays, and a
    // later check can start it again.
    if (!isSending && signal?.aborted) BackgroundTaskRegistry.remove(workId)
    throw error
  } finally {
    starting.delete(workId)
  }
}

/** Also starts a work whose request never arrived. */
export async function checkAvatarWork(
  task: BackgroundTask,
  signal: AbortSignal,
): Promise<'running' | { status: 'completed' | 'failed'; error?: Reason; data?: Partial<AvatarWork> }> {
  if (starting.has(task.key)) return 'running'
  const { generationId } = avatarWorkOf(task)
  if (generationId === undefined) {
    try {
      await startAvatarWork(task.key)
    } catch (error) {
      // A refusal is final. Other errors are thrown on to the registry, which keeps the task
      // active and checks it again in a later round.
      if (isRefusal(error)) return { status: 'failed', error: reasonOf(error) }
      throw error
    }
    return 'running'
  }
  const { status, videoUrl, error } = await readAvatarGeneration(generationId, signal)
  if (status === 'in_progress') return 'running'
  // Once the service is no longer in progress, the address decides: without one the work has
  // failed, with or without a message.
  if (videoUrl) return { status: 'completed', data: { videoUrl } }
  return { status: 'failed', ...(error?.message && { error: { message: error.message } }) }
}

/** Brings a rendered video into Assets and onto the timeline, each of them once. */
export async function importAvatarVideoResult(task: BackgroundTask): Promise<boolean> {
  const { source, videoUrl, mediaId } = avatarWorkOf(task)
  if (!videoUrl || task.projectId === null) return false
  const { presenter } = avatarSourceSchema.parse(JSON.parse(source))
  // If an earlier try imported the video but could not place it, that asset is used again. If it
  // has since left the library, the video is downloaded anew.
  const known = mediaId === undefined ? undefined : MediaLibraryStore.getState().mediaById[mediaId]
  const media = known ?? (await importVideo(task.key, videoUrl, presenter))
  if (!media) return false
  // Stored before placing, so that a failure there does not cause a second import. An update
  // replaces `data` whole, hence the spread.
  if (!known) BackgroundTaskRegistry.update(task.key, { data: { ...task.data, mediaId: media.id } })
  return placeTaskResult(task, media, (trackName) => ({
    text: `${presenter}'s avatar video is ready${trackName ? ` on ${trackName}` : ''}`,
    assetIds: [media.id],
  }))
}

export function showAvatarVideo(task: BackgroundTask): void {
  const { mediaId } = avatarWorkOf(task)
  if (mediaId) showTaskResult([mediaId])
}

async function importVideo(key: string, url: string, presenter: string): Promise<MediaMetadata | undefined> {
  // The result is not used, so this can stop the import only by throwing; it has to run before the
  // request goes out.
  requireSafeAddress(url)
  const response = await fetchWithApiCredentials(url)
  assertDownloaded(response, 'The avatar video could not be downloaded')
  const video = await downloadBoundedMedia(response, { maxBytes: MOST_VIDEO_BYTES })
  const file = new File([video], `avatar-${key.slice(0, 8)}.mp4`, { type: video.type || 'video/mp4' })
  const attribution = {
    provider: 'Quobrix avatar',
    author: presenter || 'Avatar',
    sourceId: key,
    license: 'AI-generated',
  }
  const [media] = await MediaLibraryStore.getState().importMediaFromFile(file, { attribution })
  return media
}

function portraitOf(portrait: AvatarSource['portrait']): Promise<Blob> {
  return 'assetId' in portrait ? assetFile(portrait.assetId) : loadPortrait(portrait.image)
}

async function speechOf(
  workId: string,
  speech: AvatarSource['speech'],
  signal?: AbortSignal,
): Promise<{ file: Blob; seconds: number }> {
  if ('assetId' in speech) return { file: await assetFile(speech.assetId), seconds: speech.seconds }
  // The voice has an operation id of its own, derived from the work id, so a restarted work asks
  // for the narration under the same id.
  const { audio } = await requestSpeech({ ...speech, operationId: `${workId}:voice`, signal })
  const file = new File([audio], `narration-${workId}.wav`, { type: 'audio/wav' })
  const probed = await processMedia(file, file.type, { generateThumbnail: false, fastMetadata: true }).catch(
    () => null,
  )
  const seconds = probed && 'duration' in probed.metadata ? probed.metadata.duration : 0
  // A failed probe, or a duration of 0, falls back to the estimate that the price was based on.
  return { file, seconds: seconds || narrationSeconds(speech.text, 'steady') }
}

async function assetFile(assetId: string): Promise<Blob> {
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const file = await mediaLibraryService.getMediaFile(assetId)
  if (!file) throw new TextError(newReason('errors.uploadFailed'))
  return file
}
