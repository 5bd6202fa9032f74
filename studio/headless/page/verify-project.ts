/*
 * Gathers everything the review of a project needs and passes it to verifyVideo. The picture is
 * prepared once and then serves the timeline view, the frame renderers and the sound review. When
 * there is a delivered file, its frames are first compared with freshly drawn ones, and the result
 * joins the other findings about the file. Sources, graphics and sound are passed as functions, so
 * their work starts only when the review calls them.
 */
import type { VideoCodec } from '@quobrix/agent-core/export-formats'
import { counted } from '@quobrix/agent-core/wording/counted'
import { deliveryLoudness } from '@/audio/loudness/targets'
import { decodeBase64 } from '@/base/base64'
import { context2D } from '@/base/canvas-pool'
import type { RenderFrame, RenderFrames } from '@/executor/perception/backdrops'
import type { ReviewFinding, ReviewTimeline } from '@/executor/records'
import { verifyVideo } from '@/executor/review/checks'
import { meantFlashes } from '@/executor/review/frames/rendered-review'
import { type MediaKnowledge, readReviewSources } from '@/executor/review/review-sources'
import { exportVideoRate } from '@/media/export/codecs'
import { storedResultId } from '@/storage/workspace/vision-format'
import type { FileEvidence, FileFinding, HarnessApi, MediaEntry, ProjectInput } from '../records'
import { bitrateAdvice, pixelPsnr } from './encoding-loss'
import { frameRenderer, framesRenderer } from './layout-report'
import type { LoadedProject } from './load-project'
import { reviewFilmSound, reviewMix } from './mix-review'
import { preparePicture } from './picture'
import { noteChecked } from './progress'
import { reviewTimelineOf } from './review-timeline'
import { sceneResources } from './scene-resources'
import { matteKeysOf } from './subject-mattes'

/** dB. Below, a viewer sees that the file is not the project. */
const MIN_FILE_PSNR = 30
const LENGTH_TOLERANCE_FRAMES = 1.5

/**
 * Keyed by plain strings, so a codec that isn't listed gives undefined and has to be handled.
 */
const CODEC_NAMES: Readonly<Record<string, VideoCodec>> = {
  h264: 'avc',
  hevc: 'hevc',
  vp8: 'vp8',
  vp9: 'vp9',
  av1: 'av1',
}

/** Every check of a project, and of the file that was made of it where there is one. */
export const verifyProject: HarnessApi['verifyProject'] = async (input) => {
  const { brief, safeArea, waivers, fileFindings = [] } = input
  const picture = await preparePicture(input)
  const view = reviewTimelineOf(picture.view)
  const renderFrames = countedFrames(framesRenderer(picture))
  // Built on the counting renderer, so the single frames drawn for the file comparison count as
  // progress too.
  const renderFrame = frameRenderer(renderFrames)
  const { loudness } = picture.loaded.project.metadata
  const mediaIds = new Set((input.media ?? []).map(({ mediaId }) => mediaId))
  const projectSeconds = picture.composition.durationInFrames / view.fps
  const lost = await compareWithFile(input, view, renderFrame, projectSeconds)
  const isMeant = meantFlashes(view)
  return verifyVideo(
    view,
    {
      brief,
      safeArea,
      waivers,
      renderFrame,
      renderFrames,
      markers: picture.view.markers ?? [],
      readSources: () => readReviewSources(view, knowledgeOf(input.media), new AbortController().signal),
      loadGraphic: async ({ scene }) => {
        const { source, assets } = await sceneResources(scene)
        return { source, files: assets.map(({ name }) => name), mediaIds }
      },
      // Findings that came with the request mean the film's sound was already measured; otherwise
      // the mix is reviewed here against the loudness target for this kind of film.
      reviewMix: () =>
        input.mixFindings
          ? reviewFilmSound(picture.composition, view, input)
          : reviewMix(picture.composition, view, deliveryLoudness(loudness, brief.kind)),
      ...(input.fileVideo &&
        !input.fileFrames?.length && { uncompared: 'the file has no steady frame rate' }),
      fileFindings: [
        ...fileFindings
          .map((finding) => inCategory(finding, 'technical'))
          .filter((finding) => !isMeant(finding)),
        ...lost,
        ...findMissingMattes(input, picture.loaded),
      ],
    },
    new AbortController().signal,
  )
}

/** The checks see a picture that will change. */
function findMissingMattes(
  { subjectMattes = {} }: Pick<ProjectInput, 'subjectMattes'>,
  { project }: LoadedProject,
): ReviewFinding[] {
  // Only the presence of the key counts, whatever its value.
  const missing = matteKeysOf(project).filter((place) => !Object.hasOwn(subjectMattes, storedResultId(place)))
  if (missing.length === 0) return []
  const message = `${counted(missing.length, 'cut-out, fill or depth map', 'cut-outs, fills or depth maps')} not worked out yet: open the project in the studio once`
  return [{ category: 'technical', code: 'not_worked_out', severity: 'warn', message }]
}

function countedFrames(renderFrames: RenderFrames): RenderFrames {
  // The count lives outside the returned function, so it runs on over all calls instead of
  // starting again with each batch.
  let count = 0
  return (frames, longEdge, shown, visit) =>
    renderFrames(frames, longEdge, shown, (frame, picture) => {
      noteChecked(++count)
      return visit(frame, picture)
    })
}

function inCategory(finding: FileFinding, category: string): ReviewFinding {
  // The finding is spread last, so a category of its own would win over the given one.
  return { category, ...finding }
}

/** What comes with the request: the transcripts, but no log of shots. */
function knowledgeOf(media: readonly MediaEntry[] = []): MediaKnowledge {
  return {
    async wordsOf(mediaId) {
      // An unknown medium, or one without a transcript, gives an empty list of words.
      const { transcript } = media.find((entry) => entry.mediaId === mediaId) ?? {}
      return transcript?.data.segments.flatMap((segment) => segment.words ?? []) ?? []
    },
    shotsOf: async () => undefined,
  }
}

/** How near the pictures of a delivered file come to those of the project. */
async function compareWithFile(
  { fileFrames = [], fileVideo, fileBitrate }: Partial<FileEvidence>,
  view: ReviewTimeline,
  renderFrame: RenderFrame,
  projectSeconds: number,
): Promise<ReviewFinding[]> {
  if (!fileVideo) return []
  const { seconds, fps } = fileVideo
  // The difference is measured in frames of the file. At 30 fps, 10.04 s against 10.00 s is 1.2
  // frames and passes, while 10.06 s is 1.8 and fails. Beyond that, frames at the same time may
  // show different moments, and a comparison would blame the encoding.
  if (Math.abs(seconds - projectSeconds) * fps > LENGTH_TOLERANCE_FRAMES) {
    const message = `the file runs ${seconds.toFixed(2)} s, the project ${projectSeconds.toFixed(2)} s, so their pictures were not compared: export the whole project again, or verify the project that this file was made of`
    return [{ category: 'technical', code: 'file_length', severity: 'fail', message }]
  }
  const compared = []
  for (const { frame, dataUrl } of fileFrames) {
    // Frames are matched by time, as the rates can differ: frame 50 of a 25 fps file lies at 2 s,
    // which is frame 60 of a 30 fps project.
    const shown = Math.round((frame / fileVideo.fps) * view.fps)
    const delivered = await readPicture(dataUrl)
    // Drawn with the long edge of the delivered picture, so the two can be compared pixel by
    // pixel.
    const drawn = await renderFrame(shown, Math.max(delivered.width, delivered.height), view)
    compared.push({ frame: shown, psnr: pixelPsnr(delivered, drawn) })
  }
  // The lowest value comes first after sorting. With no frames there is no worst one, and no
  // finding.
  const [worst] = compared.sort((a, b) => a.psnr - b.psnr)
  if (!worst || worst.psnr >= MIN_FILE_PSNR) return []
  // Bits per second become megabits, the unit of the ceilings: 8000000 becomes 8.
  const advice = bitrateAdvice({
    ...(fileBitrate !== undefined && { bitrateMbps: fileBitrate / 1e6 }),
    ...ceilingsOf(fileVideo),
  })
  const message = `the file differs from the project by ${worst.psnr.toFixed(1)} dB PSNR (a clean export reaches ${MIN_FILE_PSNR}): ${advice}`
  return [{ category: 'technical', code: 'encoding_loss', severity: 'warn', message, frame: worst.frame }]
}

function ceilingsOf({ codec, width, height, fps }: NonNullable<FileEvidence['fileVideo']>) {
  const known = CODEC_NAMES[codec]
  // Without a known codec the advice has to do without ceilings.
  if (!known) return {}
  // The rates are worked out for the file's own size and frame rate, so they can be set against
  // its bitrate.
  const rateOf = (quality: 'low' | 'medium' | 'high' | 'ultra') =>
    exportVideoRate({ quality, codec: known, resolution: { width, height }, fps }).videoBitrate / 1e6
  return {
    ceilings: {
      low: rateOf('low'),
      medium: rateOf('medium'),
      high: rateOf('high'),
      ultra: rateOf('ultra'),
    },
  }
}

async function readPicture(dataAddress: string): Promise<ImageData> {
  const bitmap = await createImageBitmap(new Blob([new Uint8Array(decodeBase64(dataAddress))]))
  const context = context2D(new OffscreenCanvas(bitmap.width, bitmap.height))
  context.drawImage(bitmap, 0, 0)
  // The pixels are on the canvas by now, so the bitmap's memory can be released before the next
  // frame is read.
  bitmap.close()
  return context.getImageData(0, 0, context.canvas.width, context.canvas.height)
}
