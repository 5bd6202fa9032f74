/*
 * Makes and finds the video files that reversed clips play from. `conform` and `findStored` both
 * ask `planCopy` for the path of a copy, so a later lookup arrives at the file that an earlier
 * render stored; only `conform` goes on to render when it is missing. The path joins the medium, a
 * key of what is shown and a stamp of the source file. Addresses are handed out by `addressOf` and
 * kept in `urls` until `releaseUrls` drops them; the files themselves stay until `clearMedia`.
 */
import { firstOf } from '@/base/known-entries'
import { newReason, TextError } from '@/base/text-error'
import { shortTextHash } from '@/base/text-hash'
import { patchItem } from '@/document/core/item-patch'
import { clipSourceTiming } from '@/document/core/source-window'
import type { TimelineItem, VideoItem } from '@/document/records'
import type { ReverseConformResult } from '@/editing/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { MediaMetadata } from '@/storage/records'
import { PRIVATE_CACHES } from '@/storage/workspace/paths'
import {
  assertStorageSegment,
  currentWorkspaceScope,
  jobScope,
  readScopedFile,
  removeScopedFile,
  withScopedLock,
  writeScopedFile,
} from '@/storage/workspace/storage-scope'
import { exportVideoRate } from '../export/codecs'
import { discardExportOutput } from '../export/output'
import { resolveExportSettings } from '../export/preflight'
import { renderExport } from '../export/render-export'
import { resolveProxyUrl } from '../proxy/proxy-manager'
import type { ExportComposition } from '../records'
import { buildReverseConformComposition, reverseConformDuration, reverseConformKey } from './reverse-conform'

interface ConformRequest {
  videoItems: readonly TimelineItem[]
  timelineFps: number
  quality: ReverseConformResult['quality']
  signal: AbortSignal
  /** Percent of all clips. */
  onProgress?(progress: number): void
}

const FOLDER = PRIVATE_CACHES.reversedCopies
/** Of a source this short the preview copy holds everything, so that the clip can be trimmed later. */
const WHOLE_SOURCE_SECONDS = 60

/** By the path of the copy. */
const urls = new Map<string, { url: string; mediaId: string }>()

export const reverseConformService = {
  /**
   * Renders the copies that are missing and takes the stored ones. A clip without a result plays backwards from its own
   * file.
   */
  async conform({
    videoItems,
    timelineFps,
    quality,
    signal,
    onProgress,
  }: ConformRequest): Promise<ReverseConformResult[]> {
    const clips = videoItems.filter((item) => item.type === 'video')
    const results: ReverseConformResult[] = []
    for (const [index, clip] of clips.entries()) {
      signal.throwIfAborted()
      // Halfway through the second of four clips this gives (100 + 50) / 4 = 37.5.
      const showProgress = (percent: number) => onProgress?.((100 * index + percent) / clips.length)
      const media = getMediaMetadataById(clip.mediaId)
      if (media && fitsCopy(media) && reverseConformDuration(clip, timelineFps) > 0) {
        results.push(await conformClip(clip, media, { timelineFps, quality, signal }, showProgress))
      }
      // Clips that were passed over count as done too, so the total still reaches 100.
      showProgress(100)
    }
    return results
  },

  /** The copies that an earlier session made for a clip; none are rendered. */
  async findStored(clip: VideoItem, timelineFps: number): Promise<ReverseConformResult[]> {
    const media = getMediaMetadataById(clip.mediaId)
    if (!media || reverseConformDuration(clip, timelineFps) === 0) return []
    const scope = currentWorkspaceScope()
    // Answers a list of one or none, which the caller can spread; an empty file counts as none.
    const find = async (quality: ReverseConformResult['quality'], usesProxy: boolean) => {
      const { copy } = await planCopy(clip, media, timelineFps, quality, usesProxy)
      const file = await readScopedFile(scope, copy.path)
      return file?.size ? [{ ...copy, src: addressOf(copy.path, media.id, file) }] : []
    }
    const preview = await find('preview', false)
    // The key tells copies made from a proxy apart from those made from the source. The proxy one
    // is looked up when the other is missing, so at most one preview is returned.
    return [...(await find('full', false)), ...(preview.length > 0 ? preview : await find('preview', true))]
  },

  /** The medium goes, or has another file now. */
  async clearMedia(mediaId: string): Promise<void> {
    reverseConformService.releaseUrls([mediaId])
    // Every path starts with the folder of its medium, so this takes the copies of all its clips,
    // qualities and stamps.
    await removeScopedFile(currentWorkspaceScope(), `${FOLDER}/${assertStorageSegment(mediaId)}`)
  },

  releaseUrls(mediaIds: readonly string[]): void {
    for (const [path, { url, mediaId }] of urls) {
      if (!mediaIds.includes(mediaId)) continue
      ObjectUrlRegistry.unregister(url)
      urls.delete(path)
    }
  },
}

/** A copy would lose light above white and transparency. */
function fitsCopy({ sourceColor, alphaInterpretation }: MediaMetadata): boolean {
  return !sourceColor && (!alphaInterpretation || alphaInterpretation === 'ignore')
}

async function conformClip(
  clip: VideoItem,
  media: MediaMetadata,
  { timelineFps, quality, signal }: Pick<ConformRequest, 'timelineFps' | 'quality' | 'signal'>,
  onProgress: (percent: number) => void,
): Promise<ReverseConformResult> {
  // A full copy is rendered from the source even where a proxy exists.
  const proxyUrl = quality === 'preview' ? resolveProxyUrl(media.id) : null
  const { composition, copy } = await planCopy(clip, media, timelineFps, quality, proxyUrl !== null)
  const { path } = copy
  const scope = jobScope(currentWorkspaceScope(), signal)
  const file = await withScopedLock(scope, path, async () => {
    // Looked up inside the lock: whoever waited for another render of the same path finds its file
    // here instead of rendering again.
    const stored = await readScopedFile(scope, path)
    if (stored?.size) return stored
    const film = pictureAlone(composition, proxyUrl)
    await renderCopy(film, quality, signal, onProgress, (video) => writeScopedFile(scope, path, video))
    // Read back from storage, because the render's own output has been discarded by now.
    return readScopedFile(scope, path)
  })
  if (!file) throw new TextError(newReason('errors.notStored'))
  return { ...copy, src: addressOf(path, media.id, file) }
}

/** What to render for a clip, and where the copy lies. */
async function planCopy(
  clip: VideoItem,
  media: MediaMetadata,
  timelineFps: number,
  quality: ReverseConformResult['quality'],
  usesProxy: boolean,
): Promise<{ composition: ExportComposition; copy: Omit<ReverseConformResult, 'src'> }> {
  const mode = quality === 'full' ? 'export' : 'preview'
  // Durations are counted in frames of the source, and the timeline's rate stands in when the
  // source's is unknown.
  const { sourceDuration, sourceFps = timelineFps } = clipSourceTiming(clip)
  // At 30 frames a second 1800 frames are just 60 seconds and still qualify; 1801 don't. A source
  // of unknown length gets a copy of the clip's own range.
  const isSourceLevel =
    mode === 'preview' && sourceDuration !== undefined && sourceDuration / sourceFps <= WHOLE_SOURCE_SECONDS
  const composition = buildReverseConformComposition(clip, timelineFps, mode, isSourceLevel)
  // All clips of a source share the copy of the whole.
  const copied = isSourceLevel ? (firstOf(composition.tracks).items[0] as VideoItem) : clip
  const key = await reverseConformKey(copied, composition.fps, mode, usesProxy)
  const path = [FOLDER, assertStorageSegment(media.id), `${key}-${stampOf(media)}.mp4`].join('/')
  const { durationInFrames, fps: conformFps } = composition
  // `itemId` is that of the clip that asked, even where key and path belong to the shared copy.
  return {
    composition,
    copy: {
      itemId: clip.id,
      quality,
      path,
      key,
      ...(mode === 'preview' && { usesProxy, isSourceLevel, sourceDuration: durationInFrames, conformFps }),
    },
  }
}

/** The sound of a reversed clip is played from its own file. */
function pictureAlone(composition: ExportComposition, proxyUrl: string | null): ExportComposition {
  // The medium's id is cleared so that the item points to the proxy's address alone. This comes
  // after the key was made, which therefore rests on the unpatched clip.
  const fromProxy = proxyUrl ? { mediaId: undefined, src: proxyUrl } : {}
  return {
    ...composition,
    tracks: composition.tracks.map((track) => ({
      ...track,
      muted: true,
      items: track.items.map((item) => patchItem(item, fromProxy)),
    })),
  }
}

async function renderCopy(
  composition: ExportComposition,
  quality: ReverseConformResult['quality'],
  signal: AbortSignal,
  onProgress: (percent: number) => void,
  store: (video: Blob) => Promise<void>,
): Promise<void> {
  const { width, height, fps } = composition
  const settings = await resolveExportSettings(
    {
      mode: 'video',
      codec: 'h264',
      videoContainer: 'mp4',
      subtitleMode: 'off',
      quality: quality === 'full' ? 'high' : 'medium',
      resolution: { width, height },
      frameRate: fps,
    },
    fps,
  )
  if ('error' in settings) throw new TextError(settings.error)
  // A source that can't be decoded fails the render; otherwise a copy with missing pictures would
  // be stored and taken again each time.
  const clientSettings = { ...settings.clientSettings, strictMedia: true }
  if (quality === 'full') {
    // `ultra` is no quality that can be asked for in the export settings, so it is set once they
    // are resolved. The rate is worked out after that, since it is taken from these settings.
    clientSettings.quality = 'ultra'
    Object.assign(clientSettings, exportVideoRate(clientSettings))
  }
  const { result } = await renderExport({
    clientSettings,
    exportMode: 'video',
    composition,
    signal,
    onProgress,
  })
  try {
    // Waits for the copy to be written before the output goes, as the blob may rest on that
    // temporary file. A failed write discards it too.
    await store(result.blob)
  } finally {
    await discardExportOutput(result)
  }
}

/** A relinked medium keeps its id, but its copies are those of the old file. */
function stampOf({ contentHash, fileSize, fileLastModified }: MediaMetadata): string {
  // Without a content hash, size and modification time together tell one file from another.
  return shortTextHash(contentHash ?? `${fileSize} ${fileLastModified}`)
}

function addressOf(path: string, mediaId: string, file: File): string {
  const known = urls.get(path)
  // One address for each path, so clips that share a copy get equal ones. A changed source has
  // another stamp and so another path, and doesn't meet the old address here.
  if (known) return known.url
  const url = URL.createObjectURL(file)
  ObjectUrlRegistry.register(url, file, { storageType: 'opfs', opfsPath: path, fileSize: file.size })
  urls.set(path, { url, mediaId })
  return url
}
