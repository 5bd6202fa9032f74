/*
 * Prepares and words an avatar video asked for through generate_voiceover. prepareAvatarRequest
 * settles the speech, then the presenter, refuses unusable input and prices the rest; its result
 * feeds avatarApproval. The source it builds is compared with that of an earlier task under the
 * same operation id, so an id cannot change its meaning. Nothing here registers a task or starts a
 * render: the last two exported functions only turn an error or a task into an answer.
 */
import { avatarCredits, narrationSeconds, voiceoverCredits } from '@quobrix/agent-core/plan/figures'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { ApiError, apiErrorMessage } from '@/base/hosted-api'
import { refuseInvalid, ToolCallError } from '@/executor/core/errors'
import type { Approval, ToolResult } from '@/executor/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { splitFileName } from '@/storage/workspace/paths'
import type { BackgroundTask } from '../records'
import type { AvatarSource } from './avatar-records'
import { avatarWorkOf } from './avatar-work'
import { BackgroundTaskRegistry } from './background-tasks'
import { listPresenters } from './presenters'
import { SERVICE_PRICES } from './service-prices'
import { listVoices, type Voice } from './voices'

export type AvatarArgs = NonNullable<ToolArgs<'generate_voiceover'>['avatar']>

interface AvatarRequest {
  source: AvatarSource
  /** Seconds of the video; credits of the narration, where one is made, and of the video. */
  price: { seconds: number; voice?: number; video: number }
  /** The name of the voice or of the recording. */
  speaker: string
}

const PICTURE_TYPES = ['png', 'jpeg', 'webp', 'gif', 'avif', 'heic'].map((type) => `image/${type}`)
/**
 * This is 10,485,760 bytes. A picture of exactly that size still passes, and the refusal divides
 * the number back to say 10 MB.
 */
const MOST_PICTURE_BYTES = 10 * 1024 ** 2

/** Looks everything up and prices it. An operation id stands for one video. */
export async function prepareAvatarRequest(
  args: ToolArgs<'generate_voiceover'>,
  avatar: AvatarArgs,
): Promise<AvatarRequest> {
  const { operationId } = args
  const { speech, speaker } = await speechOf(args, avatar)
  const presenter = await resolveAvatarPresenter(avatar)
  // The order of these fields matters: sources are compared as JSON strings, so equal values in
  // another order would count as a different video.
  const source: AvatarSource = { ...presenter, resolution: avatar.resolution, speech }
  const earlier = BackgroundTaskRegistry.get(operationId)
  // Identical input passes as a retry. A task whose data has no `source` is refused too, since
  // undefined never equals the string.
  if (earlier && avatarWorkOf(earlier).source !== JSON.stringify(source)) {
    refuseInvalid(
      `operationId ${operationId} was used for a different avatar video. Choose a new operationId for a changed presenter, script or audio.`,
    )
  }
  // A script has no audio yet, so the video is priced on an estimated length; startAvatarWork
  // measures the finished narration where it can. A recording brings its own duration.
  const seconds = 'text' in speech ? narrationSeconds(speech.text, 'steady') : speech.seconds
  const price = {
    seconds,
    ...('text' in speech && { voice: voiceoverCredits(speech.text, SERVICE_PRICES.tts) }),
    video: avatarCredits(seconds, avatar.resolution, SERVICE_PRICES.avatar),
  }
  return { source, price, speaker }
}

async function speechOf(
  { text = '', voiceId = '', language }: ToolArgs<'generate_voiceover'>,
  { audioAssetId }: AvatarArgs,
): Promise<{ speech: AvatarSource['speech']; speaker: string }> {
  // A given recording wins: `text`, `voiceId` and `language` are then ignored and no voice is
  // looked up.
  if (audioAssetId === undefined) {
    const voice = await findVoice(voiceId)
    return { speech: { text, voiceId: voice.id, language }, speaker: voice.name }
  }
  const { id, mimeType, duration, fileName } = requireAsset(audioAssetId, 'audio')
  return { speech: { assetId: id, type: mimeType, seconds: duration }, speaker: fileName }
}

export async function findVoice(voiceId: string): Promise<Voice> {
  const voice = (await listVoices()).find(({ id }) => id === voiceId)
  return voice ?? refuseInvalid(`No voice ${voiceId}. Choose a voiceId from list_audio_options.`)
}

/**
 * The shape of the source picks the wording: `assetId` in the portrait means a project picture,
 * `text` in the speech means a narration has to be made first.
 */
export function avatarApproval(operationId: string, request: AvatarRequest, landingFrame: number): Approval {
  const { source, price, speaker } = request
  const { presenter, portrait, resolution, speech } = source
  const sent = 'assetId' in portrait ? `the picture ${presenter}` : `${presenter}'s portrait`
  const service = `to the Quobrix avatar service for a ${resolution} video`
  const nothingElse = 'No other project media is sent.'
  const told =
    'text' in speech
      ? [
          `Narrate this ${speech.text.length}-character script with ${speaker} (${speech.language}), about ${price.voice} credits, then send the narration and ${sent} ${service} of about ${Math.ceil(price.seconds)} seconds, about ${price.video} credits. ${nothingElse}`,
          `Script: ${speech.text}`,
        ]
      : [
          `Send ${outsideText(speaker)} (${Math.ceil(speech.seconds)} seconds) and ${sent} ${service}, about ${price.video} credits. ${nothingElse}`,
        ]
  // With a narration of 4 credits and a video of 60 this asks for 64. With a recording
  // `price.voice` is undefined, and it asks for 60.
  return {
    summary: `Make an avatar video of ${presenter}`,
    credits: price.video + (price.voice ?? 0),
    details: [
      ...told,
      `Request: ${operationId}. Reuse this exact ID and the same inputs for retries; it never charges twice.`,
      `The video renders as background work, even if the project closes, and lands once on a new track at frame ${landingFrame} as its own Undo step.`,
    ],
  }
}

export function avatarRequestError(error: unknown, operationId: string, isNarrated: boolean): Error {
  if (error instanceof ToolCallError) return error
  // Without an answer from the service, which status 0 counts as too, the work may have begun. The
  // agent is therefore told to leave it to the background check instead of calling again.
  if (!(error instanceof ApiError) || error.status === 0) {
    return new ToolCallError(
      'error',
      `The avatar video could not be confirmed as started. It is followed as background work under operationId ${operationId}: it starts or lands by itself, never charging twice, so do not call again. No timeline edit was made.`,
    )
  }
  const charged = isNarrated
    ? 'The video was not charged; a finished narration is kept under the same operationId.'
    : 'Nothing was charged.'
  // Conflicts and server failures may pass, so 503 gives 'error'; another status, such as 422,
  // gives 'invalid'.
  const isPassing = error.status === 409 || error.status >= 500
  const message = apiErrorMessage(error, 'The avatar service refused the request.')
  return new ToolCallError(isPassing ? 'error' : 'invalid', `${message} ${charged}`)
}

/** What the agent hears of an avatar that has rendered. */
export function avatarWorkReceipt({ key, title, delivered, error }: BackgroundTask): ToolResult {
  // The registry puts the reason of a failed delivery on the task and clears it on success. The
  // status is not looked at here, so callers must pass rendered work only.
  if (!delivered && error) {
    throw new ToolCallError(
      'error',
      `${title} has rendered but could not be added to the timeline: ${error} Nothing more is charged, and Quobrix keeps trying while the project is open. Tell the person; do not wait for it or make it again.`,
    )
  }
  return {
    summary: delivered
      ? `${title} is already on the timeline; nothing more to call.`
      : `${title} has rendered and is being added to the timeline; nothing more to call.`,
    data: { operationId: key, status: delivered ? 'placed' : 'rendered', timelineChanged: false },
  }
}

/**
 * A project picture takes precedence over `actorId`. The `assetId` in its portrait later tells
 * portraitOf to read the file from the library instead of loading a presenter's image.
 */
async function resolveAvatarPresenter({
  actorId,
  imageAssetId,
}: AvatarArgs): Promise<Pick<AvatarSource, 'presenter' | 'portrait'>> {
  if (imageAssetId === undefined) {
    const actor = (await listPresenters()).find(({ id }) => id === actorId)
    if (!actor) {
      return refuseInvalid(`No presenter ${actorId}. Choose an actorId from quobrix avatar list.`)
    }
    return { presenter: actor.name, portrait: { actorId: actor.id, image: actor.image } }
  }
  const { id, fileName, mimeType, fileSize } = requireAsset(imageAssetId, 'image')
  if (!PICTURE_TYPES.includes(mimeType) || fileSize > MOST_PICTURE_BYTES) {
    refuseInvalid(
      `${outsideText(fileName)} cannot present: use a PNG, JPEG, WebP, GIF, AVIF or HEIC picture up to ${MOST_PICTURE_BYTES / 1024 ** 2} MB.`,
    )
  }
  return { presenter: outsideText(splitFileName(fileName).stem), portrait: { assetId: id, type: mimeType } }
}

/**
 * Judges the kind by the first half of the MIME type: for 'audio', audio/wav passes and video/mp4
 * is refused, even if it has sound.
 */
function requireAsset(assetId: string, kind: 'audio' | 'image'): MediaMetadata {
  const asset = MediaLibraryStore.getState().mediaById[assetId]
  if (!asset) return refuseInvalid(`Asset ${assetId} is not in this project. Inspect Assets first.`)
  if (asset.mimeType.startsWith(`${kind}/`)) return asset
  return refuseInvalid(`${outsideText(asset.fileName)} is ${asset.mimeType}: choose an ${kind} asset.`)
}
