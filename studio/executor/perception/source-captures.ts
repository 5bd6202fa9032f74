/*
 * Takes pictures straight from one asset of the library, either at given source seconds or one for
 * each shot, and shares them as a capture result. The request first becomes cells of time and
 * label, which are checked against the recorded media and listed for the person's consent;
 * decoding starts only after that. One guard joins the call's checks with those of the media, and
 * it is asked again after consent and after each decoded frame. Given times are shared as separate
 * pictures, while shots are drawn on one grid.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { firstOf } from '@/base/known-entries'
import { openSourceFrameEvidence } from '@/media/frames/source-stills'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid } from '../core/errors'
import { fact } from '../core/facts'
import { openAssetReadSet } from '../media/asset-read-set'
import type { ShotRecord, ToolResult } from '../records'
import { drawGrid, fitGrid } from './contact-sheet'
import { type CaptureCell, copyCanvas, shareCapture, sharingConsent } from './shared-capture'
import { askToShare, guardOf, type TimelineCaptureContext } from './timeline-captures'

export interface SourceCapture {
  assetId: string
  /** Source seconds, or the shots of which each gives one picture. */
  pictures: readonly number[] | { shots: readonly ShotRecord[] }
  /** px. */
  longEdge: number
}

interface SourceCell {
  time: number
  label: string
}

const MAX_NAME_LENGTH = 160
const STILL_TYPES = ['image/png', 'image/jpeg']

/** Pictures of an asset itself, whatever the timeline shows of it. */
export async function captureSourceFrames(
  call: CapabilityCall,
  { assetId, pictures, longEdge }: SourceCapture,
  context: TimelineCaptureContext,
): Promise<ToolResult> {
  const media = openAssetReadSet(call.scope, [assetId], context.signal)
  const guard = guardOf(context, media)
  // Declared outside the try so that the finally block can reach it. It is still undefined when a
  // check or the consent ends the call early.
  let source: Awaited<ReturnType<typeof openSourceFrameEvidence>> | undefined
  try {
    const asset = firstOf(media.assets)
    const isOfShots = 'shots' in pictures
    const sourceCells = isOfShots ? pictures.shots.map(shotCell) : pictures.map(timeCell)
    // Comes before the consent, so the person isn't asked about a request that would be refused
    // anyway.
    checkSource(asset, sourceCells)
    const name = nameOf(asset)
    const lines = sourceCells.map(({ time, label }) =>
      fact('file', isOfShots ? `${name} · ${label}` : `${name} · source ${time.toFixed(3)} s`, {
        name: `${asset.fileName} · ${isOfShots ? label : `${time.toFixed(1)} s`}`,
      }),
    )
    await askToShare(sharingConsent(isOfShots ? 'shot' : 'source', lines), context, guard)

    source = await openSourceFrameEvidence(assetId, asset.mimeType, longEdge, guard.signal)
    const cells: CaptureCell[] = []
    for (const { time, label } of sourceCells) {
      const { canvas, sampleTimeSeconds, sampleDurationSeconds } = await source.frame(time)
      // The project or the media may have changed during the wait for the frame; a stale picture
      // must not join the cells.
      guard.assertCurrent()
      // The requested time stays beside the sample's own, since a decoded sample may start earlier
      // than the time asked for.
      const metadata = { requestedSeconds: time, sampleTimeSeconds, sampleDurationSeconds }
      cells.push({ canvas: copyCanvas(canvas), label, metadata })
    }
    const data = { kind: 'source', assetId, sourceBytesDecoded: true }
    if (!isOfShots) return await shareCapture(cells, data, guard)
    const grid = fitGrid(cells.length, aspectOf(asset), longEdge)
    return await shareCapture(cells, data, guard, (sheet) => drawGrid(sheet, grid))
  } catch (error) {
    // Throws in place of the caught error when the project or the media is no longer current.
    guard.assertCurrent()
    throw error
  } finally {
    source?.dispose()
    media.dispose()
  }
}

function checkSource({ id, mimeType, duration }: MediaMetadata, cells: readonly SourceCell[]): void {
  const isVideo = mimeType.startsWith('video/')
  if (!isVideo && !STILL_TYPES.includes(mimeType)) {
    refuseInvalid(
      'Choose a project video or static PNG/JPEG. Audio and animated image evidence are not supported here.',
    )
  }
  // The end is exclusive: a video of 10 s accepts 0 and 9.9 but not 10. A time that is NaN fails
  // both comparisons, and a still accepts only 0.
  const isInside = ({ time }: SourceCell) =>
    isVideo ? Number.isFinite(duration) && time >= 0 && time < duration : time === 0
  // The length is tested on its own because `every` is true for an empty list.
  if (cells.length === 0 || !cells.every(isInside)) {
    refuseInvalid('Choose source times inside the recorded media duration (or zero for a still).')
  }
  if (MediaLibraryStore.getState().brokenMediaIds.includes(id)) {
    refuseInvalid('Relink this source before capturing an image.')
  }
}

function timeCell(time: number): SourceCell {
  return { time, label: `Source ${time.toFixed(3)}s` }
}

/** The middle of a shot shows best what it is. */
function shotCell({ n, start, end }: ShotRecord): SourceCell {
  // A shot from 2 s to 5 s is pictured at (2 + 5) / 2 = 3.5 s.
  return { time: (start + end) / 2, label: `Shot ${n} · ${start.toFixed(1)}–${end.toFixed(1)}s` }
}

function nameOf({ fileName }: MediaMetadata): string {
  // Splits at both kinds of slash, so "clips/a.mp4" and "clips\a.mp4" both give "a.mp4".
  return (fileName.split(/[/\\]/).at(-1) ?? '').slice(0, MAX_NAME_LENGTH)
}

function aspectOf({ width, height }: MediaMetadata): number {
  // A size that is zero, negative or NaN falls back to 16:9, so the grid never divides by it.
  return width > 0 && height > 0 ? width / height : 16 / 9
}
