/*
 * Checks the judgements on a delivered video in two stages. The first feeds plain numbers to the
 * functions that turn measurements into findings, mostly right at their limits. The second makes
 * small films with ffmpeg and sends them through probing, measuring and cutting, and is skipped
 * where the packaged programs are not installed.
 */
import { spawnSync } from 'node:child_process'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { fileEvidence } from '../file-evidence'
import type { FileFinding } from '../records'
import {
  blackFinding,
  comparedFrames,
  dropouts,
  edgeFindings,
  fileFindings,
  fileFrames,
  loudnessFindings,
  measureEdges,
  measureLoudness,
  measurePicture,
  peakDbfs,
  pictureLevelFindings,
  probeVideo,
  type VideoProbe,
} from './video-checks'
import { makeFolder } from './workspace-fixture'

/**
 * This makes 300 frames, so the last one is 299.
 */
const timing = { duration: 10, fps: 30 }
const codes = (findings: FileFinding[]) => findings.map(({ code }) => code)

// Shares are taken of the last frame: for 299 they are 74.75, 149.5 and 224.25, rounded to 75, 150
// and 224. Very short files round several shares to the same frame, which is then listed once.
it.each([
  [10, 30, [75, 150, 224]],
  [0.02, 30, [0]],
  [0.05, 30, [0, 1]],
  [0.5, 30, [4, 7, 11]],
])('compares frames of %d s at %d fps', (duration, fps, frames) => {
  expect(comparedFrames(duration, fps)).toEqual(frames)
})

// Black is final from 1.5 frames before the end, here 9.95 s, so 9.96 counts and the stretch is
// extended to frame 299. Midway, three frames are told and two are not. Black over the whole file
// is told as its start.
it.each([
  ['file_black_start', 0, 0.1, [0, 2]],
  ['file_black_start', 0, 10, [0, 299]],
  ['file_black_end', 9.5, 9.96, [285, 299]],
  ['file_black_frames', 5, 5.1, [150, 152]],
  [undefined, 5, 5 + 2 / 30, undefined],
])('calls it %s when black lasts from %d to %d s', (code, start, end, frames) => {
  const finding = blackFinding({ start, end }, timing)
  expect(finding?.code).toBe(code)
  expect(finding && [finding.frame, finding.toFrame]).toEqual(frames)
})

it('tells of levels that players clip, at the worst frame', () => {
  // The limit is a share above 0.01, so the second frame just passes and two remain. Of equally
  // bad frames the first is named.
  const picture = { black: [], times: [], luma: [], outOfRange: [0, 0.01, 0.2, 0.2] }
  expect(pictureLevelFindings(picture, timing)).toEqual([
    expect.objectContaining({ frame: 2, message: expect.stringMatching(/^2 frames carry .* 20\.0 % /) }),
  ])
  expect(pictureLevelFindings(picture, { ...timing, range: 'pc' })).toEqual([])
})

describe('loudness', () => {
  // At -15 the level lies exactly 1 LUFS from the social target of -14, which is still allowed. A
  // range of 8.1 LU is over its limit, but only counts below 30 s. A peak of minus infinity must
  // not be told.
  const measured = { integrated: -15, lra: 8.1, truePeak: Number.NEGATIVE_INFINITY, momentary: [] }

  it.each([
    [{}, ['lra_high']],
    [{ duration: 30 }, []],
    [{ kind: 'explainer' as const, duration: 30 }, []],
    [{ projectLoudness: -18, duration: 30 }, ['loudness_off_target']],
    [{ projectLoudness: 'off', duration: 30 }, []],
  ])('is judged by its target: %j', (options, found) => {
    expect(codes(loudnessFindings(measured, { ...timing, ...options }))).toEqual(found)
  })

  it('names what a level off its target was measured against', () => {
    const [finding] = loudnessFindings({ ...measured, integrated: -15.1 }, timing)
    expect(finding?.message).toBe(
      'integrated loudness -15.1 LUFS; this video is delivered at social (-14 ±1 LUFS): render it with --kind promo (or --lufs social)',
    )
  })

  it('finds gaps of 0.4 s, but not at the ends', () => {
    // Entry `step` carries the time `(step + 1) / 10`. The median stays at -14, so the floor is
    // -39 and an entry of -40 falls below it.
    const course = (quiet: (step: number) => boolean) =>
      Array.from({ length: 100 }, (_, step) => ({ t: (step + 1) / 10, m: quiet(step) ? -40 : -14 }))
    const gap = (from: number, to: number) =>
      dropouts(
        course((step) => step >= from && step < to),
        timing,
      )
    // Steps 41 to 44 are 4.2 to 4.5 s; with the 0.1 s of the last entry that makes 0.4 s, frames
    // 126 to 135 at 30 fps.
    expect(gap(41, 45)).toEqual([expect.objectContaining({ frame: 126, toFrame: 135 })])
    // The first gap lasts 0.3 s; the others lie within the half second at either end, which is
    // skipped.
    expect([gap(41, 44), gap(0, 5), gap(94, 100)]).toEqual([[], [], []])
    // No loud entry that counts follows this gap, so it is told only because an open stretch is
    // closed after the loop.
    expect(gap(80, 94)).toHaveLength(1)
    // Nine entries are one too few to judge by.
    expect(dropouts(course(() => true).slice(0, 9), timing)).toEqual([])
  })
})

it('hears clicks at the ends of the sound', () => {
  const samples = (...values: number[]) => Buffer.from(Float32Array.from(values).buffer)
  // The peak ignores the sign: 0.5 gives -6.02 dB, rounded to -6. Three bytes hold no whole sample
  // and count as silence.
  expect([peakDbfs(samples(0.2, -0.5)), peakDbfs(samples(0, 0)), peakDbfs(Buffer.alloc(3))]).toEqual([
    -6,
    null,
    null,
  ])
  // Exactly -40 dBFS still passes as silent, while -39.9 below does not.
  expect(edgeFindings({ headDbfs: -40, tailDbfs: null }, timing)).toEqual([])
  expect(edgeFindings({ headDbfs: -50, tailDbfs: -39.9 }, timing)).toEqual([
    expect.objectContaining({
      frame: 299,
      message: expect.stringContaining('stops with its last 10 ms at -39.9'),
    }),
  ])
})

it('allows half a frame of length', () => {
  // The file's own 25 fps decide, not the 30 of the brief: 0.02 s is half a frame, and 0.021 s is
  // 0.525, over the limit of 0.51. The missing `colorSpace` brings the colour finding each time.
  const probe = { duration: 4, fps: 25, hasVideo: true, colorPrimaries: 'bt709', colorTransfer: 'bt709' }
  const findings = (durationSeconds: number) =>
    fileFindings(probe as VideoProbe, { durationSeconds, fps: 30 }).map(({ code }) => code)
  expect([findings(4.02), findings(3.98)]).toEqual([['colour_tags'], ['colour_tags']])
  expect(findings(4.021)).toEqual(['file_length', 'colour_tags'])
})

function packagedProgram(name: string): string | undefined {
  try {
    // Resolving throws when the package is not installed; the suite below is then skipped instead
    // of failing.
    return createRequire(import.meta.url)(`@${name}-installer/${name}`).path
  } catch {
    return undefined
  }
}

const programs = { ffmpeg: packagedProgram('ffmpeg'), ffprobe: packagedProgram('ffprobe') }

describe.skipIf(!programs.ffmpeg || !programs.ffprobe)('a delivered file', () => {
  beforeAll(() => {
    vi.stubEnv('QUOBRIX_FFMPEG', programs.ffmpeg)
    vi.stubEnv('QUOBRIX_FFPROBE', programs.ffprobe)
  })
  afterAll(() => {
    vi.unstubAllEnvs()
  })

  it('needs pictures or sound, whatever else can be read in it', async () => {
    const folder = makeFolder({ 'film.srt': '1\n00:00:00,000 --> 00:00:01,000\nHarbour\n' })
    const evidence = fileEvidence(join(folder, 'film.srt'), {}, undefined)
    await expect(evidence).rejects.toThrow('it holds neither pictures nor sound')
  })

  /** 2 s: a red picture that turns blue after a second, between black; a tone that ends hard. */
  function makeFilm(soundSeconds = 2): string {
    const file = join(makeFolder(), 'film 100%.mp4')
    const picture = (color: string, seconds: number) => [
      '-f',
      'lavfi',
      '-i',
      `color=${color}:s=64x64:r=25:d=${seconds}`,
    ]
    const inputs = [
      ...picture('black', 0.2),
      ...picture('red', 0.8),
      ...picture('blue', 0.8),
      ...picture('black', 0.2),
      ...['-f', 'lavfi', '-i', `sine=frequency=440:duration=${soundSeconds}:sample_rate=48000`],
    ]
    // The container is named because the extension would choose MP4. Uncompressed sound keeps the
    // hard end of the tone.
    const encoding = ['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-c:a', 'pcm_s16le', '-f', 'mov']
    // Inputs 0 to 3 are the pictures, 50 frames in all, and input 4 is the tone.
    const filter = '[0][1][2][3]concat=n=4:v=1[v]'
    const args = [...inputs, '-filter_complex', filter, '-map', '[v]', '-map', '4:a', ...encoding, file]
    const { status, stderr } = spawnSync(programs.ffmpeg!, ['-v', 'error', '-y', ...args], {
      encoding: 'utf8',
    })
    expect(status, stderr).toBe(0)
    return file
  }

  it('is probed, measured and cut into pictures', async () => {
    const film = makeFilm()
    const probe = await probeVideo(film)
    expect(probe).toMatchObject({
      width: 64,
      height: 64,
      fps: 25,
      codec: 'h264',
      hasVideo: true,
      hasAudio: true,
    })
    expect(probe.duration).toBeCloseTo(2, 1)

    const levels = pictureLevelFindings(await measurePicture(film), { ...probe, range: probe.colorRange })
    expect(codes(levels)).toEqual(['file_black_start', 'file_black_end'])

    const loudness = await measureLoudness(film)
    expect(loudness?.integrated).toBeLessThan(-10)
    expect(loudness?.momentary.length).toBeGreaterThan(10)
    expect(codes(edgeFindings(await measureEdges(film), probe))).toContain('edge_not_silent')

    const pictures = await fileFrames(film, [30, 10, 30], probe)
    // Frame 30 is blue and frame 10 is red. The order and the repeated frame of the request are
    // kept.
    expect(pictures.map(({ frame }) => frame)).toEqual([30, 10, 30])
    expect(pictures[0]).toEqual(pictures[2])
    expect(pictures[0]!.dataUrl).not.toBe(pictures[1]!.dataUrl)
    expect(pictures[0]!.dataUrl).toMatch(/^data:image\/png;base64,iVBORw0KGgo/)
    // Frame 500 lies past the end: ffmpeg delivers no picture for it, and it is left out without
    // an error.
    expect((await fileFrames(film, [10, 500], probe)).map(({ frame }) => frame)).toEqual([10])
  })

  // The line lights 400 of 921,600 pixels, about 0.04 %, which is more than the 0.01 % that black
  // may have. Shrinking the picture averages the noise away but leaves the line visible.
  it.each([
    ['a thin line on black', 'drawbox=x=500:y=300:w=200:h=2:color=white:t=fill', []],
    ['noisy black', 'noise=alls=12:allf=t', ['file_black_start']],
  ])('opens on %s', async (_, filter, found) => {
    const film = join(makeFolder(), 'film.mp4')
    const source = ['-f', 'lavfi', '-i', `color=black:s=1280x720:r=25:d=0.4,${filter}`]
    const coding = ['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-preset', 'ultrafast']
    spawnSync(programs.ffmpeg!, ['-v', 'error', ...source, ...coding, film])
    expect(codes(pictureLevelFindings(await measurePicture(film), await probeVideo(film)))).toEqual(found)
  })

  it('is told to end on black when its sound outlasts its picture', async () => {
    const { fileFrames: pictures, fileFindings: findings } = await fileEvidence(makeFilm(4), {}, undefined)
    // The frames are shares of the 2 s of picture, with 49 as the last frame, and not of the 4 s
    // of sound. The black is told from frame 50, the first without a picture.
    expect(pictures!.map(({ frame }) => frame)).toEqual([12, 25, 37])
    expect(findings).toContainEqual(expect.objectContaining({ code: 'file_black_end', frame: 50 }))
  })

  it('that is none fails its probe and has no measurements', async () => {
    const file = join(makeFolder({ 'notes.mp4': 'no film' }), 'notes.mp4')
    await expect(probeVideo(file)).rejects.toThrow()
    // The measurements answer with null where the probe throws.
    expect([await measureLoudness(file), await measurePicture(file)]).toEqual([null, null])
  })
})
