import type { VideoKind } from '@quobrix/agent-core/records'
import { counted } from '@quobrix/agent-core/wording/counted'
import { deliveryLoudness, LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { flashFindings } from '@/executor/review/frames/picture-checks'
import type { FileFinding } from '../records'
import { mediaInput, readMeasurementLog, runMediaProgram } from './outside-programs'

export interface VideoProbe {
  /** Seconds; 0 when the file doesn't tell, as the sizes and rates. */
  duration: number
  /** Of the pictures alone: sound may outlast them. */
  videoDuration: number
  /** The time of its first picture, where the file's own clock begins later than 0. */
  videoStart: number
  /** It tells where its key frames are, which a broadcast stream doesn't. */
  isIndexed: boolean
  /** Its frames don't follow one another at the one rate. */
  hasVariableRate: boolean
  width: number
  height: number
  fps: number
  codec?: string
  profile?: string
  /** Bits a second. */
  videoBitrate: number
  colorRange?: string
  colorPrimaries?: string
  colorTransfer?: string
  colorSpace?: string
  hasVideo: boolean
  hasAudio: boolean
}

export interface LoudnessMeasurement {
  /** LUFS. */
  integrated: number
  /** LU. */
  lra: number | null
  /** dBTP. */
  truePeak: number | null
  /** Every 0.1 s the loudness at that second, LUFS. */
  momentary: { t: number; m: number }[]
}

export interface PictureMeasurement {
  /** Black stretches, seconds. */
  black: { start: number; end: number }[]
  /** Of each frame its time in seconds, and its mean grey level of 255. */
  times: number[]
  luma: number[]
  /** Of each frame the share of pixels that lie outside video range. */
  outOfRange: number[]
}

/** Peaks of the first and the last 10 ms in dBFS, null for silence. */
export interface EdgeMeasurement {
  headDbfs: number | null
  tailDbfs: number | null
}

interface FileTiming {
  /** Seconds. */
  duration: number
  fps: number
}

interface ProbedStream {
  codec_type?: string
  codec_name?: string
  profile?: string
  width?: number
  height?: number
  r_frame_rate?: string
  avg_frame_rate?: string
  start_time?: string
  duration?: string
  tags?: { DURATION?: string }
  disposition?: { attached_pic?: number }
  bit_rate?: string
  color_range?: string
  color_primaries?: string
  color_transfer?: string
  color_space?: string
}

/** How a player turns the file's pixels into RGB. */
const PLAYER_READ =
  'scale=in_color_matrix=bt709:in_range=tv:out_range=pc:flags=accurate_rnd+full_chroma_int,format=rgb24'

/** Code values of slack on each side of video range. */
const LEVEL_MARGIN = 5
const VIDEO_RANGE = { low: 16, high: 235 }
const OUT_OF_RANGE_SHARE = 0.01
/** Of its pixels; a small title on black lights less than a hundredth of them. */
const BLACK_SHARE = 0.9999
/** The shortest black stretch in the middle of a file that is told. */
const BLACK_GAP_FRAMES = 3
const LENGTH_TOLERANCE_FRAMES = 0.01
/** The mean rate of a short file is a little off by itself. */
const STRAY_FRAMES = 1.5

const EDGE_SECONDS = 0.01
const EDGE_SILENT_DBFS = -40
const SAMPLE_RATE = 48_000

const LUFS_TOLERANCE = 1
const TRUE_PEAK_LIMIT = -1
/** Meters differ by so much. */
const TRUE_PEAK_SLACK_DB = 0.2
/** LU, for videos shorter than the seconds below it. */
const LRA_LIMIT = 8
const LRA_MAX_SECONDS = 30

const HEARD_LUFS = -70
const MIN_HEARD_ENTRIES = 10
/** Between the words of a voice, the bed alone is heard. */
const DROPOUT_DB = 25
const DROPOUT_SECONDS = 0.4
const MOMENTARY_STEP = 0.1
const TIME_TOLERANCE = 1e-6
/** The momentary loudness needs this long to rise and falls as long. */
const MOMENTARY_EDGE = 0.5

const NUMBER = '(-?(?:\\d+(?:\\.\\d+)?|inf))'

/** Fails when ffprobe is missing or can't read the file. */
export async function probeVideo(file: string): Promise<VideoProbe> {
  const streamFields =
    'codec_type,codec_name,profile,width,height,r_frame_rate,avg_frame_rate,start_time,duration,bit_rate,color_range,color_primaries,color_transfer,color_space'
  const entries = `stream=${streamFields}:stream_tags=DURATION:stream_disposition=attached_pic:format=format_name,duration,bit_rate`
  const args = ['-v', 'error', '-show_entries', entries, '-of', 'json', mediaInput(file)]
  const told = await runMediaProgram('ffprobe', args)
  const { streams = [], format } = JSON.parse(told.toString('utf8')) as {
    streams?: ProbedStream[]
    format?: { format_name?: string; duration?: string; bit_rate?: string }
  }
  // The cover of a song is no film.
  const video = streams.find((stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic)
  const fps = rateIn(video?.r_frame_rate)
  const duration = Number(format?.duration ?? 0)
  const videoDuration = Number(video?.duration) || secondsIn(video?.tags?.DURATION) || duration
  const strayFrames = Math.abs((rateIn(video?.avg_frame_rate) || fps) - fps) * videoDuration
  return {
    duration,
    videoDuration,
    videoStart: Number(video?.start_time) || 0,
    isIndexed: /mp4|matroska/.test(format?.format_name ?? ''),
    hasVariableRate: strayFrames > STRAY_FRAMES,
    width: video?.width ?? 0,
    height: video?.height ?? 0,
    fps,
    codec: video?.codec_name,
    profile: video?.profile,
    videoBitrate: Number(video?.bit_rate ?? format?.bit_rate ?? 0),
    colorRange: video?.color_range,
    colorPrimaries: video?.color_primaries,
    colorTransfer: video?.color_transfer,
    colorSpace: video?.color_space,
    hasVideo: video !== undefined,
    hasAudio: streams.some((stream) => stream.codec_type === 'audio'),
  }
}

function rateIn(text = '0/1'): number {
  const [frames = 0, seconds = 0] = text.split('/').map(Number)
  return seconds === 0 ? 0 : frames / seconds
}

/** Of a text like 00:01:30.5. */
function secondsIn(text = ''): number {
  return text.split(':').reduce((total, part) => total * 60 + Number(part), 0)
}

/** Frames at a quarter, a half and three quarters of a file. */
export function comparedFrames(durationSeconds: number, fps: number): number[] {
  const last = lastFrame({ duration: durationSeconds, fps })
  return [...new Set([0.25, 0.5, 0.75].map((share) => Math.round(last * share)))]
}

function lastFrame({ duration, fps }: FileTiming): number {
  return Math.max(0, secondsToFrames(duration, fps) - 1)
}

/** Those of the frames that the file has, as PNG pictures; each is decoded from the key frame before it. */
export async function fileFrames(
  file: string,
  frames: readonly number[],
  { fps, videoStart, isIndexed }: Pick<VideoProbe, 'fps' | 'videoStart' | 'isIndexed'>,
): Promise<{ frame: number; dataUrl: string }[]> {
  const pictures = await Promise.all(
    frames.map(async (frame) => {
      const filters = [
        `select=gte(t\\,${videoStart + (frame - 0.5) / fps})`,
        'setpts=N/FRAME_RATE/TB',
        PLAYER_READ,
        // Without tags a reader of the picture doesn't draw it darker than a player does.
        'setparams=color_primaries=unknown:color_trc=unknown:colorspace=unknown',
      ].join(',')
      const from = isIndexed ? Math.max(0, frame / fps - SEEK_MARGIN_SECONDS) : 0
      const input = ['-copyts', '-noaccurate_seek', '-ss', String(from), '-i', mediaInput(file), '-an']
      const output = ['-frames:v', '1', '-f', 'image2pipe', '-vcodec', 'png', '-']
      const args = ['-v', 'error', ...input, '-vf', filters, ...output]
      return { frame, picture: await runMediaProgram('ffmpeg', args, MAX_PICTURE_BYTES) }
    }),
  )
  return pictures.flatMap(({ frame, picture }) =>
    picture.length > 0 ? [{ frame, dataUrl: `data:image/png;base64,${picture.toString('base64')}` }] : [],
  )
}

const MAX_PICTURE_BYTES = 64 * 1024 ** 2
/** Pictures may be stored in another order than they are shown in. */
const SEEK_MARGIN_SECONDS = 1

/** Null when the sound can't be measured. */
export async function measureLoudness(file: string): Promise<LoudnessMeasurement | null> {
  const filter = 'ebur128=peak=true:framelog=info'
  const log = await readMeasurementLog([
    ...['-nostats', '-hide_banner', '-i', mediaInput(file), '-vn'],
    ...['-filter_complex', filter, '-f', 'null', '-'],
  ])
  return log === undefined ? null : parseEbur128(log)
}

function parseEbur128(log: string): LoudnessMeasurement | null {
  const summaryStart = log.lastIndexOf('Summary:')
  const summary = summaryStart < 0 ? '' : log.slice(summaryStart)
  const course = summaryStart < 0 ? log : log.slice(0, summaryStart)
  const read = (pattern: string) => {
    const text = new RegExp(pattern).exec(summary)?.[1]
    return text === undefined ? null : numberIn(text)
  }
  const integrated = read(`I:\\s*${NUMBER} LUFS`)
  if (integrated === null) return null
  const entries = course.matchAll(new RegExp(`t:\\s*${NUMBER}\\s+TARGET:.*?M:\\s*${NUMBER}`, 'g'))
  return {
    integrated,
    lra: read(`LRA:\\s*${NUMBER} LU\\b`),
    truePeak: read(`Peak:\\s*${NUMBER} dBFS`),
    momentary: Array.from(entries, ([, t = '', m = '']) => ({ t: numberIn(t), m: numberIn(m) })),
  }
}

function numberIn(text: string): number {
  return Number(text.replace('inf', 'Infinity'))
}

/** Null when the picture can't be measured. `onTime` hears the second that it has reached. */
export async function measurePicture(
  file: string,
  onTime: (seconds: number) => void = () => {},
): Promise<PictureMeasurement | null> {
  const low = VIDEO_RANGE.low - LEVEL_MARGIN
  const high = VIDEO_RANGE.high + LEVEL_MARGIN
  const filters = [
    // Shrunk first, so that black loses its noise; thin lines and letters stay.
    'scale=trunc(iw/8)*2:trunc(ih/8)*2:flags=area',
    `blackdetect=d=0:pix_th=0.10:pic_th=${BLACK_SHARE}`,
    'signalstats',
    'metadata@luma=mode=print:key=lavfi.signalstats.YAVG',
    // White where the luma lies outside the range, so that the average luma is the share of such pixels.
    `lutyuv=y=255*(lt(val\\,${low})+gt(val\\,${high})):u=128:v=128`,
    'signalstats',
    'metadata@share=mode=print:key=lavfi.signalstats.YAVG',
  ].join(',')
  const log = await readMeasurementLog(
    ['-nostats', '-hide_banner', '-i', mediaInput(file), '-an', '-vf', filters, '-f', 'null', '-'],
    (part) => {
      const time = /pts_time:([\d.]+)\s/.exec(part)?.[1]
      if (time) onTime(Number(time))
    },
  )
  return log === undefined ? null : parsePicture(log)
}

function parsePicture(log: string): PictureMeasurement {
  const black = log.matchAll(/black_start:\s*([\d.]+)\s+black_end:\s*([\d.]+)/g)
  const averages = (filter: string) =>
    Array.from(
      log.matchAll(new RegExp(`${filter} @.*lavfi\\.signalstats\\.yavg=([\\d.]+(?:e[+-]?\\d+)?)`, 'gi')),
      ([, average]) => Number(average),
    )
  return {
    black: Array.from(black, ([, start, end]) => ({ start: Number(start), end: Number(end) })),
    times: Array.from(log.matchAll(/metadata@luma @.*pts_time:([\d.]+)/g), ([, time]) => Number(time)),
    luma: averages('metadata@luma'),
    outOfRange: averages('metadata@share').map((average) => average / 255),
  }
}

export function pictureLevelFindings(
  picture: PictureMeasurement | null,
  { range, ...timing }: FileTiming & { range?: string },
): FileFinding[] {
  if (!picture) return []
  const { low, high } = range === 'pc' ? { low: 0, high: 255 } : VIDEO_RANGE
  const measures = picture.luma.map((luma, frame) => ({
    frame,
    luma: ((luma - low) * 255) / (high - low),
    spread: 0,
  }))
  // The frames of a variable rate don't count its time.
  const frameAt = (index = 0) => secondsToFrames(picture.times[index]! - picture.times[0]!, timing.fps)
  const findings: FileFinding[] = [
    ...picture.black.flatMap((stretch) => blackFinding(stretch, timing) ?? []),
    ...flashFindings(measures, timing.fps).map((finding) => ({ ...finding, frame: frameAt(finding.frame) })),
  ]
  const faulty = [...picture.outOfRange.entries()].filter(([, share]) => share > OUT_OF_RANGE_SHARE)
  if (faulty.length === 0 || range === 'pc') return findings
  const [frame, share] = faulty.reduce((worst, next) => (next[1] > worst[1] ? next : worst))
  const count = counted(faulty.length, 'frame')
  return [
    ...findings,
    {
      category: 'colour',
      code: 'out_of_range_levels',
      severity: 'warn',
      frame,
      message: `${count} carry levels outside video range (16–235), worst ${(share * 100).toFixed(1)} % of the pixels at frame ${frame}: players clip them, so highlights and shadows lose detail. Pull the footage into range (a levels or curves grade), or export again if the timeline is in range`,
    },
  ]
}

/** A stretch that opens the file is told as its start, even when it also ends it. */
export function blackFinding(
  { start, end }: { start: number; end: number },
  timing: FileTiming,
): FileFinding | undefined {
  const { duration, fps } = timing
  const isFinal = end >= duration - 1.5 / fps
  const frame = secondsToFrames(start, fps)
  const toFrame = Math.max(frame, secondsToFrames(isFinal ? duration : end, fps) - 1)
  const count = toFrame - frame + 1
  const frames = count === 1 ? '1 frame' : `${count} frames`
  const place = { category: 'technical', frame, toFrame }
  if (frame === 0) {
    return {
      ...place,
      code: 'file_black_start',
      severity: 'fail',
      message: `the file opens on ${frames} of black, so its poster and first moment are empty: open on the hook (if the timeline does not, the export lost its first frames: export again)`,
    }
  }
  if (isFinal) {
    return {
      ...place,
      code: 'file_black_end',
      severity: 'fail',
      message: `the file ends on ${frames} of black: something runs past the picture (often a sound), or the export ran past the timeline; end the sound with the picture and export again`,
    }
  }
  if (count < BLACK_GAP_FRAMES) return undefined
  return {
    ...place,
    code: 'file_black_frames',
    severity: 'warn',
    message: `the file shows ${frames} of black mid-way: if the timeline does not dip to black here, the export dropped its picture; export again`,
  }
}

/** Fails when the sound can't be decoded. */
export async function measureEdges(file: string, channels = 2): Promise<EdgeMeasurement> {
  const format = ['-ac', String(channels), '-ar', String(SAMPLE_RATE), '-acodec', 'pcm_f32le']
  const [head, tail] = await Promise.all([
    decodeAudio(file, [], ['-t', String(EDGE_SECONDS), ...format]),
    decodeAudio(file, ['-sseof', '-0.5'], format),
  ])
  const bytes = Math.round(EDGE_SECONDS * SAMPLE_RATE) * channels * Float32Array.BYTES_PER_ELEMENT
  return { headDbfs: peakDbfs(head.subarray(0, bytes)), tailDbfs: peakDbfs(tail.subarray(-bytes)) }
}

/** 32-bit float samples, little-endian. */
function decodeAudio(file: string, before: readonly string[], after: readonly string[]): Promise<Buffer> {
  const input = ['-i', mediaInput(file), '-vn']
  return runMediaProgram('ffmpeg', ['-v', 'error', ...before, ...input, ...after, '-f', 'f32le', '-'])
}

export function peakDbfs(bytes: Buffer): number | null {
  let peak = 0
  for (let at = 0; at + 4 <= bytes.length; at += 4) peak = Math.max(peak, Math.abs(bytes.readFloatLE(at)))
  return peak > 0 ? Math.round(20 * Math.log10(peak) * 10) / 10 : null
}

export function edgeFindings(edges: EdgeMeasurement | null, timing: FileTiming): FileFinding[] {
  if (!edges) return []
  const ends = [
    {
      level: edges.headDbfs,
      frame: 0,
      verb: 'starts',
      edge: 'first',
      fix: 'fade the start in (set_audio fadeIn)',
    },
    {
      level: edges.tailDbfs,
      frame: lastFrame(timing),
      verb: 'stops',
      edge: 'last',
      fix: 'fade the ending out (set_audio fadeOut)',
    },
  ]
  return ends.flatMap(({ level, frame, verb, edge, fix }) =>
    level === null || level <= EDGE_SILENT_DBFS
      ? []
      : {
          code: 'edge_not_silent',
          severity: 'warn' as const,
          frame,
          message: `the file ${verb} with its ${edge} 10 ms at ${level.toFixed(1)} dBFS (${EDGE_SILENT_DBFS} is silent), which clicks as it plays: ${fix}, or export it again (the export fades a hot end)`,
        },
  )
}

/** The project's own target, else that of the kind; a name that nobody knows has no loudness. */
export function loudnessTarget(
  kind: VideoKind | undefined,
  projectLoudness: string | number | undefined,
): { name: string | number; lufs?: number } {
  const name = deliveryLoudness(projectLoudness, kind)
  if (typeof name === 'number') return { name, lufs: name }
  return name === 'social' || name === 'web'
    ? { name, lufs: LOUDNESS_TARGETS[name].integratedLufs }
    : { name }
}

export function loudnessFindings(
  loudness: LoudnessMeasurement | null,
  { kind, projectLoudness, ...timing }: FileTiming & { kind?: VideoKind; projectLoudness?: string | number },
): FileFinding[] {
  if (!loudness) return []
  const { integrated, lra, truePeak, momentary } = loudness
  const { name, lufs } = loudnessTarget(kind, projectLoudness)
  const findings: FileFinding[] = []
  if (lufs !== undefined && Math.abs(integrated - lufs) > LUFS_TOLERANCE) {
    findings.push({
      code: 'loudness_off_target',
      severity: 'fail',
      message: `integrated loudness ${integrated.toFixed(1)} LUFS; this ${kind ?? 'video'} is delivered at ${name} (${lufs} ±${LUFS_TOLERANCE} LUFS): render it with --kind ${kind ?? 'promo'} (or --lufs ${name})`,
    })
  }
  if (truePeak !== null && truePeak > TRUE_PEAK_LIMIT + TRUE_PEAK_SLACK_DB) {
    findings.push({
      code: 'true_peak_over',
      severity: 'fail',
      message: `true peak ${truePeak.toFixed(1)} dBTP, above ${TRUE_PEAK_LIMIT} dBTP; it will clip after encoding`,
    })
  }
  if (lra !== null && lra > LRA_LIMIT && timing.duration < LRA_MAX_SECONDS) {
    findings.push({
      code: 'lra_high',
      severity: 'warn',
      message: `loudness range ${lra.toFixed(1)} LU on a ${timing.duration.toFixed(0)} s video; keep it under ${LRA_LIMIT} LU so quiet parts are not lost`,
    })
  }
  return [...findings, ...dropouts(momentary, timing)]
}

/** Stretches that are much quieter than the rest, apart from the first and last half second. */
export function dropouts(
  momentary: LoudnessMeasurement['momentary'],
  { duration, fps }: FileTiming,
): FileFinding[] {
  const heard = momentary.map(({ m }) => m).filter((level) => level > HEARD_LUFS)
  if (heard.length < MIN_HEARD_ENTRIES) return []
  const floor = median(heard)! - DROPOUT_DB
  const findings: FileFinding[] = []
  let low: { start: number; stop: number } | undefined
  const close = () => {
    if (low && low.stop - low.start + MOMENTARY_STEP >= DROPOUT_SECONDS - TIME_TOLERANCE) {
      findings.push(dropoutFinding(low, fps))
    }
    low = undefined
  }
  for (const { t, m } of momentary) {
    if (t <= MOMENTARY_EDGE || t >= duration - MOMENTARY_EDGE) continue
    if (m < floor) low = { start: low?.start ?? t, stop: t }
    else close()
  }
  close()
  return findings
}

function dropoutFinding({ start, stop }: { start: number; stop: number }, fps: number): FileFinding {
  return {
    code: 'dropout',
    severity: 'warn',
    frame: secondsToFrames(start, fps),
    toFrame: secondsToFrames(stop, fps),
    message: `the sound drops more than ${DROPOUT_DB} dB below its own level from ${start.toFixed(1)} to ${stop.toFixed(1)} s; keep the bed under the middle`,
  }
}

/** The upper of the two middle values for an even count. */
function median(values: readonly number[]): number | undefined {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)]
}

/** The length against the brief, and the colour tags. */
export function fileFindings(
  probe: VideoProbe,
  { durationSeconds, fps }: { durationSeconds?: number; fps: number },
): FileFinding[] {
  const findings: FileFinding[] = []
  const rate = probe.fps || fps
  const isWrongLength =
    durationSeconds !== undefined &&
    Math.abs(probe.duration - durationSeconds) * rate > 0.5 + LENGTH_TOLERANCE_FRAMES
  if (isWrongLength) {
    findings.push({
      category: 'technical',
      code: 'file_length',
      severity: 'fail',
      message: `the file is ${probe.duration.toFixed(3)} s; the brief asks for ${durationSeconds} s`,
    })
  }
  const tags = [probe.colorPrimaries, probe.colorTransfer, probe.colorSpace]
  if (probe.hasVideo && tags.some((tag) => tag !== 'bt709')) {
    findings.push({
      category: 'technical',
      code: 'colour_tags',
      severity: 'warn',
      message: `colour tagged ${tags.map((tag) => tag ?? 'unset').join('/')} (primaries/transfer/matrix); BT.709 SDR (bt709/bt709/bt709) plays the same in QuickTime, browsers and YouTube`,
    })
  }
  return findings
}
