/*
 * Writes a composition to a file, either by copying media that needn't be encoded again or by
 * drawing the picture and mixing the sound. `writeExport` owns the output: it opens it, lets a
 * callback write, and completes the file or discards it. Within `writeFilm` picture and sound run
 * side by side, held together by a pacer, and the first failure stops both. Tracks are added
 * before the film is started, and the file is finalized only after both have ended.
 */
import { BufferTarget, Output, StreamTarget } from 'mediabunny'
import { createLogger } from '@/base/logger'
import type { StorageScope } from '@/storage/records'
import { jobScope } from '@/storage/workspace/storage-scope'
import type { ExportComposition, LeftOutItem, RenderResult, RenderSettings } from '../records'
import { createMp4PrimingEditor } from './audio-priming'
import { exportMimeType } from './codecs'
import { createOutputFormat } from './containers'
import { withoutCaptions } from './export-composition'
import { exportFailure } from './failures'
import { openFilmPicture } from './film-picture'
import { addFilmSound, hasFilmSound } from './film-sound'
import { createExportOutput, type ExportOutput } from './output'
import { createExportPacer } from './pacer'
import { copyFilm, planSmartCopy } from './smart-copy'

/** What runs ahead of the other waits in memory, encoded. */
const MAX_LEAD_SECONDS = 30
/**
 * 64 MiB of encoded picture.
 */
const MAX_WAITING_PICTURE_BYTES = 64 * 1024 ** 2
/** Progress when all frames are drawn; the rest is the end of the file. */
export const DRAWN_PERCENT = 96

const log = createLogger('ExportRender')

export interface RenderJob {
  settings: RenderSettings
  composition: ExportComposition
  /** Percent. */
  onProgress?(value: number): void
  signal: AbortSignal
  scope: StorageScope
}

/** A composition as a film with its sound; the same in page and worker. */
export async function renderComposition(job: RenderJob): Promise<RenderResult> {
  const { settings } = job
  const { container, codec } = settings
  // Captions are removed before the copy is planned, so the plan sees the film as it will be
  // written.
  const composition = settings.subtitleMode === 'off' ? withoutCaptions(job.composition) : job.composition
  const copied = await planSmartCopy(composition, settings)
  return writeExport(job, `film.${container}`, exportMimeType(container, codec), async (opening) => {
    // The opening is passed on unawaited, so the picture can be set up while the file is being
    // opened.
    if (!copied) return writeFilm({ ...job, composition }, opening)
    const output = await opening
    // Moving the index to the front needs the whole file at hand, so it is asked for only when the
    // output lies in memory.
    const format = createOutputFormat(container, { fastStart: output.kind === 'buffer' })
    const film = new Output({ format, target: output.target })
    await copyFilm(film, copied, job.signal, job.onProgress)
    return { duration: composition.durationInFrames / composition.fps, leftOut: [] }
  })
}

type WrittenFacts = Pick<RenderResult, 'duration' | 'leftOut' | 'reachedLufs'>

/** Leaves nothing behind unless the whole file was written. */
export async function writeExport(
  job: RenderJob,
  name: string,
  mimeType: string,
  write: (opening: Promise<ExportOutput>) => Promise<WrittenFacts>,
): Promise<RenderResult> {
  const scope = jobScope(job.scope, job.signal)
  const opening = createExportOutput({ BufferTarget, StreamTarget }, name, mimeType, scope)
  // Without a handler, a failure before the writer awaits the opening would count as an unhandled
  // rejection. The promise itself still rejects for whoever awaits it.
  opening.catch(() => {}) // whoever writes learns of it
  try {
    const facts = await write(opening)
    // The file is completed only after the writer has returned; facts of the writer win over equal
    // names from the output.
    return { ...(await (await opening).complete()), mimeType, ...facts }
  } catch (error) {
    // If the opening itself failed, there is nothing to discard, and the first error remains the
    // one that is told.
    const output = await opening.catch(() => null)
    await output?.discard()
    // Stopping causes errors of many kinds, so a cancelled job is reported as cancelled whatever
    // was thrown.
    if (job.signal.aborted) throw new DOMException('Render cancelled', 'AbortError')
    throw exportFailure(error)
  }
}

async function writeFilm(
  { settings, composition, onProgress, signal, scope }: RenderJob,
  opening: Promise<ExportOutput>,
): Promise<WrittenFacts> {
  const { container, fps } = settings
  // Converts the length to the frame rate of the export: 90 frames at 30 per second become 180 at
  // 60. Even an empty composition gives one frame.
  const totalFrames = Math.max(1, Math.round((composition.durationInFrames * fps) / composition.fps))
  const duration = totalFrames / fps
  const leftOut = new Map<string, LeftOutItem>()
  const noteLeftOut = (item: LeftOutItem) => {
    // An item that is left out in many frames for the same reason is listed once; another reason
    // gets its own entry.
    leftOut.set(`${item.itemId} ${item.reason.message}`, item)
  }
  let reachedLufs: number | null | undefined
  // The first failure ends all that runs beside it.
  const failing = new AbortController()
  // Cancelling, the end of the storage scope and a failure beside it all stop the work through
  // this one signal.
  const running = AbortSignal.any([signal, scope.signal, failing.signal])

  const shared = { settings, composition, signal: running }
  // Opens files while the picture is set up; what fails is told by the sound.
  const isHeard = hasFilmSound(composition, settings, running)
  // The result is awaited later, in `addFilmSound`; until then a rejection needs a handler.
  isHeard.catch(() => {})
  const picture = await openFilmPicture({
    ...shared,
    totalFrames,
    // Undefined until something fails, then the first error.
    getPendingError: () => failing.signal.reason,
    // Frames count from 0: with 180 frames, number 89 gives 90 / 180 * 96, which is 48 percent.
    onFrame: (frame) => onProgress?.(((frame + 1) / totalFrames) * DRAWN_PERCENT),
    onLeftOut: noteLeftOut,
  })
  // Stays undefined if the output can't be opened, and the cleanup below then has no film to
  // cancel.
  let film: Output | undefined
  try {
    const { target, kind, replace } = await opening
    const isInMemory = kind === 'buffer'
    const priming = createMp4PrimingEditor(replace, isInMemory)
    const format = createOutputFormat(container, { fastStart: isInMemory, onMoov: priming.onMoov })
    film = new Output({ format, target })
    // Equal projects give equal files.
    film.setMetadataTags({ creationTime: null })
    // Picture and sound tracks must both be known before `start`, because the output takes no new
    // tracks afterwards.
    picture.addTo(film)
    const fillSound = await addFilmSound(film, {
      ...shared,
      scope,
      priming,
      isHeard,
      onLeftOut: noteLeftOut,
      onLoudness: (lufs) => {
        reachedLufs = lufs
      },
    })
    await film.start()
    // A sound that is mastered comes late, and much picture may wait for it.
    const pictureLead = (MAX_WAITING_PICTURE_BYTES * 8) / settings.videoBitrate
    // At 20 Mbit/s, 64 MiB hold about 26.8 seconds, which becomes the picture's lead; at 10 Mbit/s
    // they would hold 53.7, so the limit of 30 applies. Without sound there is no second lane to
    // pace.
    const pacer = createExportPacer(
      { picture: Math.min(MAX_LEAD_SECONDS, pictureLead), ...(fillSound && { sound: MAX_LEAD_SECONDS }) },
      running,
    )
    // Lanes are closed on failure too, so the other side isn't left waiting for progress that will
    // not come.
    const work = [
      picture.draw(film, (seconds) => pacer.reach('picture', seconds)).finally(() => pacer.close('picture')),
      fillSound?.((seconds) => pacer.reach('sound', seconds)).finally(() => pacer.close('sound')),
    ]
    // Errors are caught one by one, so this waits until both sides have really ended before the
    // film is closed. A later abort doesn't replace the first reason.
    await Promise.all(work.map((part) => part?.catch((error) => failing.abort(error))))
    if (failing.signal.aborted) throw failing.signal.reason
    // Read after drawing, when the renderer has met all frames.
    picture.renderer.getLeftOut().forEach(noteLeftOut)
    // Needs the final duration and has to come before `finalize`, which writes the end of the
    // file.
    if (fillSound) await priming.finish(duration)
    await film.finalize()
    onProgress?.(100)
    return { duration, leftOut: [...leftOut.values()], reachedLufs }
  } catch (error) {
    // A failure to close is only logged, so that the caller gets the error that caused it.
    await film?.cancel().catch((reason) => log.debug('The film could not be closed', reason))
    throw error
  } finally {
    picture.renderer.dispose()
  }
}
