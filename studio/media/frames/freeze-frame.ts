/*
 * Takes a still from a clip's source file, stores it as a PNG among the project's media and hands
 * it to the timeline edit that cuts the clip. `insertFreezeFrame` runs the whole path, while
 * `prepareFreezeFrame` stops before the edit and returns a `discard` for a still that isn't
 * placed. A guard made at the start remembers the item, project, frame rate, media record and
 * workspace. It is asked again after the slow steps, so that a change during decoding or import
 * ends in an error instead of an edit to something else.
 */
import { BlobSource, type Source } from 'mediabunny'
import { itemPictureTimeAt, itemSourceTimeAt } from '@/animation/values/source-time'
import type { EditGuard } from '@/base/abort-guard'
import { context2D } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { canFreezeAt, commitFreezeFrame } from '@/editing/clips/freeze-frame'
import type { PreparedFreeze } from '@/editing/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { mediaBlobUrls, resolveMediaUrl } from '@/storage/library/media-urls'
import type { MediaMetadata, WorkspaceScope } from '@/storage/records'
import { openWorkspaceScope } from '@/storage/session'
import { mediaSourceOfUrl } from '../workers/media-source'
import { drawSample } from './draw-sample'
import { TIMESTAMP_SLACK } from './sample-stream'
import { openVideoSource, UndecodableVideoError } from './video-source'

const HOLD_SECONDS = 2
const MAX_NAME_LENGTH = 80
const CONTEXT_CHANGED = newReason('errors.freezeChanged')

const log = createLogger('FreezeFrame')

interface FreezeStill {
  image: Blob
  width: number
  height: number
  /** When the source begins to show it. */
  sampleTimeSeconds: number
}

/** Cuts the clip and holds the picture for two seconds. False when it can't be done there, or failed. */
export async function insertFreezeFrame(itemId: string, frame: number): Promise<boolean> {
  try {
    const item = ItemsStore.getState().itemById.get(itemId)
    const projectId = CurrentProjectStore.getState().currentProject?.id
    if (!projectId || !item || !canFreezeAt(item, frame)) return false
    const holdFrames = Math.round(useTimelineStore.getState().fps * HOLD_SECONDS)
    const prepared = await prepareFreezeFrame(item, frame, holdFrames, projectId)
    // By now the still is stored, so an edit that is refused has to take it out again.
    if (!commitFreezeFrame(prepared)) {
      await prepared.discard()
      return false
    }
    // Only a placed still shows up in the library's list.
    MediaLibraryStore.getState().prependMediaItem(prepared.media)
    PlaybackStore.getState().setCurrentFrame(frame)
    return true
  } catch (error) {
    log.error('[insertFreezeFrame] Failed:', error)
    return false
  }
}

/** Takes the still from the file itself and adds it to the project's media. Rejects with a sentence. */
export async function prepareFreezeFrame(
  item: TimelineItem,
  frame: number,
  holdFrames: number,
  projectId: string,
  outer?: EditGuard,
): Promise<PreparedFreeze & { media: MediaMetadata }> {
  const source = getMediaMetadataById(item.mediaId)
  if (!source) throw new TextError(newReason('errors.freezeGone'))
  const workspace = openWorkspaceScope()
  // Made before the first `await`, so that it captures the same state from which the times below
  // are computed.
  const guard = freezeFrameGuard(item, projectId, workspace, outer)
  const { fps } = useTimelineStore.getState()
  const keyframes = KeyframesStore.getState().keyframesByItemId.get(item.id)
  // This time names the file and is checked against the source's range; `pictureSeconds` chooses
  // the picture.
  const seconds = itemSourceTimeAt(item, frame, fps, { keyframes })
  const pictureSeconds = itemPictureTimeAt(item, frame, fps, { keyframes })

  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  guard.assertCurrent()
  const film = await openFreezeSource(source)
  guard.assertCurrent()
  const { image, sampleTimeSeconds, ...size } = await decodeFreezeStill(
    film,
    { seconds, pictureSeconds },
    guard,
  )
  const media = await mediaLibraryService.importGeneratedImage(
    new File([image], stillNameOf(item, seconds), { type: image.type }),
    projectId,
    { ...size, tags: ['freeze-frame'], codec: 'png', guard },
  )

  let isDiscarded = false
  const discard = async () => {
    if (isDiscarded) return
    // Set before the first `await`, so that a second call during the removal returns at once.
    isDiscarded = true
    try {
      // Without this the removal could reach into a workspace opened since. The error is only
      // logged, as discarding must not fail its caller.
      workspace.assertCurrent()
      await mediaLibraryService.deleteMediaFromProject(projectId, media.id)
    } catch (error) {
      log.warn('An unplaced freeze image could not be removed from its original workspace', error)
    } finally {
      mediaBlobUrls.release(media.id)
    }
  }
  // The import has already stored the still, so a change noticed only now has to remove it before
  // the error goes on.
  try {
    guard.assertCurrent()
  } catch (error) {
    await discard()
    throw error
  }
  const src = mediaBlobUrls.acquire(media.id, image)
  return { item, atFrame: frame, durationFrames: holdFrames, fps, media, src, sampleTimeSeconds, discard }
}

/** The file, or where a project is edited outside the studio its address alone. */
async function openFreezeSource(source: MediaMetadata): Promise<Source> {
  const { mediaLibraryService } = await import('@/storage/library/media-library-service')
  const film = await mediaLibraryService.getMediaFile(source)
  // A file whose size differs from the record isn't used, and the address isn't tried for it
  // either: that is only for media without a file.
  if (film?.size === source.fileSize) return new BlobSource(film)
  const url = film ? null : await resolveMediaUrl(source.id)
  if (url) return mediaSourceOfUrl(url)
  throw new TextError(newReason('errors.freezeMissing'))
}

/** Holds for as long as nothing changes that the still depends on. */
function freezeFrameGuard(
  item: TimelineItem,
  projectId: string,
  workspace: WorkspaceScope,
  outer?: EditGuard,
): EditGuard {
  const { fps } = useTimelineStore.getState()
  const source = getMediaMetadataById(item.mediaId)
  // The signal ends running work early; `assertCurrent` also catches changes in the stores, which
  // abort nothing.
  const guard = {
    signal: outer ? AbortSignal.any([workspace.signal, outer.signal]) : workspace.signal,
    assertCurrent() {
      try {
        workspace.assertCurrent()
        outer?.signal.throwIfAborted()
        outer?.assertCurrent()
      } catch (cause) {
        // Whatever the inner checks throw becomes the same sentence for the user, with the
        // original kept as its cause.
        throw new TextError(CONTEXT_CHANGED, { cause })
      }
      const isUnchanged =
        ItemsStore.getState().itemById.get(item.id) === item &&
        useTimelineStore.getState().fps === fps &&
        CurrentProjectStore.getState().currentProject?.id === projectId &&
        getMediaMetadataById(item.mediaId) === source
      if (!isUnchanged) throw new TextError(CONTEXT_CHANGED)
    },
  }
  // An item that is already out of date fails here, before any file is opened.
  guard.assertCurrent()
  return guard
}

async function decodeFreezeStill(
  film: Source,
  { seconds, pictureSeconds }: { seconds: number; pictureSeconds: number },
  guard: EditGuard,
): Promise<FreezeStill> {
  const { input, sink, size, hdr, duration, firstTimestamp } = await openVideoSource(film).catch((cause) => {
    // Only an undecodable video gets its own sentence; other errors pass unchanged.
    if (!(cause instanceof UndecodableVideoError)) throw cause
    throw new TextError(newReason('errors.freezeUndecoded'), { cause })
  })
  const stop = () => input.dispose()
  // Disposing of the input on abort keeps a long decode from running on for nothing.
  guard.signal.addEventListener('abort', stop)
  try {
    guard.assertCurrent()
    // The end is exclusive: in a source of 2 seconds, 1.999 passes and 2 doesn't.
    if (seconds < 0 || seconds >= duration) throw new Error('The freeze time is outside the source.')
    // A time before the first picture takes that picture. The slack makes up for rounding: a
    // computed time may lie a hair before the stored start of its picture and would otherwise get
    // the one before. `using` closes the sample on every way out.
    using sample = await sink.getSample(Math.max(pictureSeconds, firstTimestamp) + TIMESTAMP_SLACK)
    // Asked before the sample is looked at, so that a changed context isn't reported as a missing
    // picture.
    guard.assertCurrent()
    if (!sample) throw new TextError(newReason('errors.freezeOutside'))
    const canvas = new OffscreenCanvas(size.width, size.height)
    const context = context2D(canvas, { colorSpace: 'srgb' })
    drawSample(context, sample, { x: 0, y: 0, ...size }, { hdr, colorSpace: 'srgb', keepLight: false })
    const image = await canvas.convertToBlob({ type: 'image/png' })
    guard.assertCurrent()
    return { image, ...size, sampleTimeSeconds: sample.timestamp }
  } finally {
    guard.signal.removeEventListener('abort', stop)
    input.dispose()
  }
}

function stillNameOf({ label }: TimelineItem, seconds: number): string {
  // Letters, marks and digits of any script stay, as do spaces, underscores, dots and hyphens:
  // 'Harbour/dawn' becomes 'Harbour_dawn'. An empty label becomes 'video'.
  const name = (label || 'video').replace(/[^\p{L}\p{M}\p{N} _.-]/gu, '_').slice(0, MAX_NAME_LENGTH)
  return `freeze-frame-${name}-${seconds.toFixed(3)}s.png`
}
