/*
 * Measures a video file with ffprobe and ffmpeg and returns the numbers together with findings
 * about them. The probe comes first, because it tells which streams exist and at what rate;
 * pictures and sound are then measured side by side, each only if present. A file that can't be
 * read ends the whole measurement with an error, while some measurements that fail on their own
 * become findings of severity `fail`.
 */
import { existsSync } from 'node:fs'
import { assertNoPipe } from './files'
import { CliError } from './lib/cli-error'
import { isExit } from './lib/outside-programs'
import { tellShares } from './lib/progress'
import {
  comparedFrames,
  edgeFindings,
  fileFindings,
  fileFrames,
  loudnessFindings,
  loudnessTarget,
  measureEdges,
  measureLoudness,
  measurePicture,
  pictureLevelFindings,
  probeVideo,
  type VideoProbe,
} from './lib/video-checks'
import type { FileEvidence, FileFinding, VideoBrief } from './records'

/**
 * Used where the probe tells no rate, or 0, as for a file with sound alone.
 */
const DEFAULT_FPS = 30
/** Encoders fill up the last packet of the sound. */
const SOUND_PADDING_SECONDS = 0.1

/** Measures a delivered file. */
export async function fileEvidence(
  file: string,
  brief: VideoBrief,
  projectLoudness: string | number | undefined,
): Promise<FileEvidence> {
  if (!existsSync(file)) throw new CliError('not_found', `Video not found: ${file}`)
  assertNoPipe(file)
  const probe = await probeVideo(file).catch((error: Error) => {
    throw new CliError('invalid_input', `ffprobe could not read ${file}: ${reasonOf(error)}`)
  })
  // Either stream is enough: a film without sound and a file of sound alone are both measured.
  if (!probe.hasVideo && !probe.hasAudio) {
    throw new CliError('invalid_input', `${file} is no film: it holds neither pictures nor sound.`)
  }
  const fps = probe.fps || DEFAULT_FPS
  const timing = { duration: probe.duration, fps }
  const [picture, sound] = await Promise.all([
    probe.hasVideo ? pictureEvidence(file, probe, timing) : undefined,
    probe.hasAudio ? soundEvidence(file, { ...timing, kind: brief.kind, projectLoudness }) : undefined,
  ]).catch((error) => {
    // Only a program that exited with a failure is blamed on the file; other errors pass through
    // as they are.
    if (!isExit(error)) throw error
    throw new CliError('invalid_input', `ffmpeg could not read ${file}: ${reasonOf(error)}`)
  })
  const { codec, width, height, videoBitrate, hasVariableRate } = probe
  // At a variable rate the last picture has no fixed length, so the duration of the file is taken
  // instead of that of the video stream.
  const seconds = hasVariableRate ? probe.duration : probe.videoDuration
  // What was not measured is left out and not set to 0 or null; the two lists of findings are
  // there even when empty.
  return {
    ...(picture && { fileFrames: picture.frames }),
    ...(videoBitrate > 0 && { fileBitrate: videoBitrate }),
    ...(codec && { fileVideo: { codec, width, height, fps, seconds } }),
    ...(sound?.loudness && { fileLoudness: sound.loudness }),
    mixFindings: sound?.findings ?? [],
    fileFindings: [
      ...fileFindings(probe, { durationSeconds: brief.durationSeconds, fps }),
      ...(picture?.findings ?? []),
    ],
  }
}

async function pictureEvidence(file: string, probe: VideoProbe, timing: { duration: number; fps: number }) {
  const { colorRange, videoDuration, hasVariableRate, hasAudio } = probe
  // The measurement moves this forward while `tellShares` reads it: 30 seconds reached in a stream
  // of 120 are told as a share of 0.25.
  let seconds = 0
  const measured = measurePicture(file, (reached) => {
    seconds = reached
  })
  const [frames, levels] = await Promise.all([
    // Without one rate a frame's number doesn't tell its time.
    hasVariableRate
      ? []
      : fileFrames(file, comparedFrames(videoDuration, timing.fps), { ...probe, fps: timing.fps }),
    tellShares('of the film measured', () => seconds / videoDuration, measured),
  ])
  // Without one rate the last picture stays for as long as it likes.
  const isOutlasted = hasAudio && !hasVariableRate && timing.duration - videoDuration > SOUND_PADDING_SECONDS
  // Sound that goes on after the last picture counts as black. With 10 s of video in a file of
  // 10.5 s, the stretch from 10 to 10.5 is added; with 10.05 s the rest is within the padding. It
  // has to be added before the findings are drawn from `levels`.
  if (levels && isOutlasted) levels.black.push({ start: videoDuration, end: timing.duration })
  const findings = levels
    ? pictureLevelFindings(levels, { ...timing, range: colorRange })
    : [{ category: 'technical', ...unmeasured('picture_not_measured', 'black frames and levels') }]
  return { frames, findings }
}

async function soundEvidence(
  file: string,
  timing: Parameters<typeof loudnessFindings>[1],
): Promise<{ findings: FileFinding[]; loudness?: FileEvidence['fileLoudness'] }> {
  // The two failures differ: edges that can't be measured become null and then a finding, while an
  // error from `measureLoudness` goes up to `fileEvidence`.
  const [loudness, edges] = await Promise.all([measureLoudness(file), measureEdges(file).catch(() => null)])
  const { lufs: target } = loudnessTarget(timing.kind, timing.projectLoudness)
  const findings = [
    ...(loudness ? loudnessFindings(loudness, timing) : [unmeasured('loudness_not_measured', 'loudness')]),
    ...(edges
      ? edgeFindings(edges, timing)
      : [unmeasured('edges_not_measured', 'first and last 10 ms of sound')]),
  ]
  // A loudness is reported only next to a target to hold it against. Findings about the sound are
  // returned in either case.
  const isJudged = loudness !== null && target !== undefined
  return { findings, ...(isJudged && { loudness: { measured: loudness.integrated, target } }) }
}

/** What nobody measured has not passed. */
function unmeasured(code: string, what: string): FileFinding {
  return {
    code,
    severity: 'fail',
    message: `the file's ${what} could not be measured: check that ffmpeg runs (QUOBRIX_FFMPEG names it) and that the file plays`,
  }
}

function reasonOf(error: { message?: string; stderr?: unknown }): string {
  // Trimmed first: a line break at the end would otherwise make the last line an empty one.
  const told = String(error.stderr ?? '').trim()
  // With the `s` flag the dot also matches line breaks, so everything up to the last one goes:
  // “a”, “b”, “Invalid data” on three lines leaves “Invalid data”. Without any stderr the message
  // of the error is cut the same way.
  return (told || String(error.message)).replace(/.*\n/s, '')
}
