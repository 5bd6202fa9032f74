/*
 * Fits a music asset to a stretch of the timeline and places it with a level, fades and, if
 * wanted, markers on its bars or beats. The fit and a first version of the edit are made before
 * the plan is returned, so a blocked track or a bad start is refused early. If fitting made a new
 * file, validate imports it and builds the edit again on the new asset. Then commit applies the
 * latest edit and adds the markers in the same undo step, and dispose lets go of the sources and
 * of an import that was not placed.
 */
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText, quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf } from '@/base/known-entries'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { addMarkers } from '@/document/core/marker-commands'
import type { TimelineItem } from '@/document/records'
import type { PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { discardUnplacedMedia } from '@/storage/library/unplaced-media'
import type { MediaMetadata } from '@/storage/records'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { fact } from '../../core/facts'
import { checkSoundAsset, openAssetReadSet } from '../../media/asset-read-set'
import { type FittedMusic, fitMusicLength } from '../../media/fitted-music'
import { importMadeSound } from '../../media/made-sound'
import { roleLevel, songFades } from '../../media/sound-placement'
import type { HandlerContext, ToolPlan } from '../../records'
import { workingCanvas } from '../families'
import { barLabel } from './bar-markers'
import { applySourceEdit } from './insert-media'
import { planMediaInsertion } from './media-insertion'
import { pictureEndFrame } from './picture-end'
import { checkPlacementImpact } from './placement'
import { playableUrl } from './playable-url'

type Canvas = ReturnType<typeof workingCanvas>

const MAX_LABEL = 80
const MARKER_COLOR = '#f59e0b'
/** Music that opens the video swells in: slow at first. */
const OPENING_CURVE = -0.4

/** Music of the right length and level under the video, with its bars marked. */
export async function fitMusic(
  { callId, args, scope }: ToolCall<'fit_music'>,
  { signal, assertCurrent, onProgress, importAsset }: HandlerContext,
): Promise<ToolPlan> {
  const request = args
  const { assetId, atFrame, role, markers } = request
  const canvas = workingCanvas(scope.compositionId)
  const sources = openAssetReadSet(scope, [assetId], signal)
  let fitted: FittedMusic | undefined
  // Serves both ways out: dispose once a plan exists, and the catch below when making the plan
  // fails. In the second case there may be no fitted music yet.
  const letGo = async () => {
    sources.dispose()
    await fitted?.discard?.()
  }
  try {
    const source = firstOf(sources.assets)
    checkSoundAsset(source)
    const durationFrames = request.durationFrames ?? framesToPictureEnd(atFrame, source, canvas)
    onProgress('Fitting the music')
    // Fitting works in seconds: 450 frames at 30 fps ask for 15.
    fitted = await fitMusicLength(source, durationFrames / canvas.fps, sources.signal)
    assertCurrent()
    const url = await playableUrl(source)
    assertCurrent()
    const { file, attribution, duration, loudness } = fitted
    const level = roleLevel(
      role,
      { integratedLufs: loudness.integratedLufs, momentaryLufs: loudness.maxMomentaryLufs },
      request.volumeDb,
    )
    const placing = { durationFrames, url, volumeDb: level.volumeDb }
    // A new file has no asset before validate, so the first edit uses the source's record with the
    // new type and duration. That is enough to check the track and the range; validate then
    // replaces both variables. Without a new file the source itself is placed.
    let media = file ? { ...source, mimeType: file.type, duration } : source
    let edit = placeFittedMusic(request, media, placing, canvas)
    let unplacedId: string | undefined
    const frames = {
      barFrames: framesOf(fitted.downbeats, atFrame, durationFrames, canvas.fps),
      beatFrames: framesOf(fitted.beats, atFrame, durationFrames, canvas.fps),
    }
    const summary = `Fit ${quoteOutside(source.fileName, MAX_LABEL)} to frames ${atFrame}–${atFrame + durationFrames}`
    return {
      summary,
      details: [
        fact('file', `${fitted.how}.`, { name: source.fileName }),
        ...(level.note ? [`Level: ${level.note}.`] : []),
        ...(markers === 'none' ? [] : [`Marks its ${markers}.`]),
        'No other clip moves or is cut. One Undo step; no uploads or paid work.',
      ],
      async validate() {
        // The source is used as it is, so the edit built above stands.
        if (!file) return
        const { asset, isNew } = await importMadeSound(importAsset, file, attribution)
        // Only an asset that is new to the library is noted for removal. One that was there before
        // must outlive a dropped plan.
        if (isNew) unplacedId = asset.assetId
        media =
          getMediaMetadataById(asset.assetId) ??
          refuseInvalid('The fitted music could not be found in Assets.')
        // Building the edit again also reads the timeline again, so a clip that has come onto the
        // track since the plan was made is refused here.
        edit = placeFittedMusic(request, media, { ...placing, url: await playableUrl(media) }, canvas)
      },
      commit() {
        // Looked up before the insertion, since the new clip carries a sound role too and could
        // otherwise be found as the other music.
        const other = musicBetween(atFrame, atFrame + durationFrames)
        const place = () => {
          // The insertion comes first because the markers need the id of the clip that they ride
          // on.
          const itemId = firstOf(applySourceEdit(edit).insertedIds)
          if (markers !== 'none') markMusic(itemId, frames, markers)
          return { itemId, assetId: media.id, volumeDb: level.volumeDb, ...frames }
        }
        const result = runAgentEdit(callId, summary, place, () =>
          other
            ? `${summary}. ${quoteOutside(other.label, MAX_LABEL)} plays there too: delete it if this takes its place (quobrix clip delete, ${other.id}).`
            : undefined,
        )
        // Keeps dispose from removing media that the timeline now uses. If the edit throws, the id
        // stays and the import is cleaned up.
        unplacedId = undefined
        return result
      },
      async dispose() {
        await letGo()
        if (unplacedId) await discardUnplacedMedia(scope.projectId, [unplacedId])
      },
    }
  } catch (error) {
    await letGo()
    throw error
  }
}

/**
 * Without a picture, the music's own length counts. With a picture that ends at frame 900, music
 * from frame 300 gets 600 frames; a start at or after the end leaves no length and is refused.
 */
function framesToPictureEnd(atFrame: number, { duration }: MediaMetadata, canvas: Canvas): number {
  const end = pictureEndFrame(canvas)
  if (end === undefined) return lengthInFrames(duration, canvas.fps)
  if (end > atFrame) return end - atFrame
  return refuseInvalid(
    `The picture ends at frame ${end}. Start the music earlier, or give durationFrames. Nothing was placed.`,
  )
}

/**
 * Builds and checks the edit without applying it, from the items and tracks as they are at the
 * time of the call.
 */
function placeFittedMusic(
  { atFrame, target, role }: ToolArgs<'fit_music'>,
  media: MediaMetadata,
  { durationFrames, url, volumeDb }: { durationFrames: number; url: string; volumeDb?: number },
  canvas: Canvas,
): PreparedSourceEdit {
  const { items, tracks } = ItemsStore.getState()
  // The range stops where the media does: 450 frames at 30 fps want 15 seconds, but media of 12
  // seconds gives a range that ends at 12.
  const sourceRange = { startSeconds: 0, endSeconds: Math.min(media.duration, durationFrames / canvas.fps) }
  const plan = planMediaInsertion({ mode: 'overwrite', atFrame, target, sourceRange }, media, {
    canvas,
    tracks,
    url,
  })
  const end = atFrame + durationFrames
  // The plan is made in overwrite mode, so this check is what keeps the promise that no other clip
  // is cut. Touching is allowed: for frames 100 to 150, a clip that ends at 100 or starts at 150
  // is not in the way.
  const inTheWay = items.find(
    (item) => item.trackId === firstOf(plan.items).trackId && item.from < end && itemEnd(item) > atFrame,
  )
  if (inTheWay) {
    const name = outsideText(inTheWay.label || inTheWay.id, MAX_LABEL)
    refuseInvalid(
      `That track already holds "${name}" there. Delete it first if this takes its place (quobrix clip delete, ${inTheWay.id}), else use a new track; nothing was placed.`,
    )
  }
  const { fadeIn, fadeOut } = songFades(atFrame)
  // Only an undefined volume is left out, so a level of 0 is still written. The opening curve is
  // for music that starts at frame 0.
  const fields = {
    soundRole: role,
    audioFadeIn: fadeIn,
    audioFadeOut: fadeOut,
    ...(volumeDb !== undefined && { volume: volumeDb }),
    ...(atFrame === 0 && { audioFadeInCurve: OPENING_CURVE }),
  }
  const edit = { ...plan, items: plan.items.map((item) => ({ ...item, ...fields }) as TimelineItem) }
  checkPlacementImpact(edit)
  return edit
}

/**
 * Looks across all tracks, unlike the check in placeFittedMusic, and gives the first match in
 * store order. A match leads to a note in the result and not to a refusal.
 */
function musicBetween(start: number, end: number): TimelineItem | undefined {
  return ItemsStore.getState().items.find(
    (item) =>
      (item.soundRole === 'music' || item.soundRole === 'bed') && item.from < end && itemEnd(item) > start,
  )
}

/** The markers ride on the clip, by which later edits know them for its beats. */
function markMusic(
  clipId: string,
  { barFrames, beatFrames }: { barFrames: readonly number[]; beatFrames: readonly number[] },
  every: 'bars' | 'beats',
): void {
  // Beats that share a frame with a bar get its name. With bars at 0 and 60, the beat at 60 is
  // "Bar 2" and the one at 30 has no label. The sound effect tool finds bars again by these
  // labels.
  const labels = new Map(barFrames.map((frame, at) => [frame, barLabel(at + 1)]))
  addMarkers(
    (every === 'bars' ? barFrames : beatFrames).map((frame) => ({
      frame,
      color: MARKER_COLOR,
      label: labels.get(frame),
      clipId,
    })),
  )
}

function framesOf(times: readonly number[], atFrame: number, durationFrames: number, fps: number): number[] {
  // Times count from the start of the music, so the length is tested before atFrame is added. With
  // 30 fps, atFrame 100 and 60 frames, the times 0, 1 and 2 give 100 and 130, as frame 60 is
  // already outside. The Set merges times that round to the same frame.
  const frames = times.map((time) => secondsToFrames(time, fps)).filter((frame) => frame < durationFrames)
  return [...new Set(frames)].map((frame) => atFrame + frame)
}
