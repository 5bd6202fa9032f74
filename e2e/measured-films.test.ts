/*
 * Renders sound through the engine and checks the samples. The first test lays four tones one
 * after another, cuts each into 50 pieces and looks for clicks at the joints; the second checks
 * that a gap in a recording does not pull later sound forward. Both work in one folder, so what
 * one test writes is still there for the next.
 */
import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { largestClick } from '@/audio/signals-fixture'
import { FFMPEG, openTerminal } from './terminal'

const { folder, engine, makeFile, importAll, close } = openTerminal()
const PROJECT = ['--project', 'project.json', '--in-place', '--workspace', 'library']

afterAll(close)

/** Film rates beside the 30 fps of the project, each longer than the 5 s that are decoded at once. */
const SOUNDS = [
  { name: 'tone.mp4', rate: '24000/1001', sampleRate: 44_100, codecs: ['-c:v', 'libx264', '-c:a', 'aac'] },
  { name: 'tone.mkv', rate: '25', sampleRate: 48_000, codecs: ['-c:v', 'libx264', '-c:a', 'aac'] },
  {
    name: 'tone.webm',
    rate: '60000/1001',
    sampleRate: 44_100,
    codecs: ['-c:v', 'libvpx', '-c:a', 'libvorbis'],
  },
  {
    name: 'tone.mov',
    rate: '30000/1001',
    sampleRate: 48_000,
    codecs: ['-c:v', 'libx264', '-c:a', 'pcm_s16le'],
  },
]
const TONE_HZ = 440
const TONE_FRAMES = 180
const PIECES = 50
const MIX_RATE = 48_000
/** Samples at both ends of a tone that are no cuts. */
const EDGE = 4800

test('a tone has no click where films of other rates were cut', async () => {
  for (const { name, rate, sampleRate, codecs } of SOUNDS) {
    makeFile(name, [
      ...['-f', 'lavfi', '-i', `color=gray:s=64x36:r=${rate}:d=8`],
      ...['-f', 'lavfi', '-i', `sine=${TONE_HZ}:r=${sampleRate}:d=8`],
      ...['-pix_fmt', 'yuv420p', ...codecs, '-b:a', '192k'],
    ])
  }
  const ops = (await importAll(SOUNDS.map(({ name }) => name))).flatMap((mediaId, index) => {
    const from = index * TONE_FRAMES
    // 49 cuts make 50 pieces of 180 / 50 = 3.6 frames, rounded to whole frames: the first tone is
    // cut at 4, 7, 11 and so on.
    const cuts = Array.from(
      { length: PIECES - 1 },
      (_, cut) => from + Math.round(((cut + 1) * TONE_FRAMES) / PIECES),
    )
    return [
      { op: 'addClip', callerId: `tone${index}`, mediaId, from, durationInFrames: TONE_FRAMES },
      // From the end on, as the first piece keeps the clip's id.
      ...cuts.reverse().map((frame) => ({ op: 'split', id: { $ref: `tone${index}#/id` }, frame })),
    ]
  })
  await engine('project', 'create', '--out', 'project.json')
  expect(await engine('edit', JSON.stringify(ops), ...PROJECT)).toMatchObject({ exit: 0 })
  const sound = ['--audio-only', '--lufs', 'off', '--out', 'tones.wav']
  expect(await engine('render', 'project.json', ...sound, '--workspace', 'library')).toMatchObject({
    exit: 0,
  })

  const tones = samplesOf('tones.wav')
  const length = (TONE_FRAMES * MIX_RATE) / 30
  const clicks = SOUNDS.map((_, index) =>
    largestClick(tones.subarray(index * length + EDGE, (index + 1) * length - EDGE), TONE_HZ),
  )
  // A sample too many or too few is seven times as loud.
  expect(Math.max(...clicks), JSON.stringify(clicks)).toBeLessThan(1e-3)
})

test('sound behind a dropout of a Vorbis recording stays in its place', async () => {
  // Beeps sound for the first 0.1 s of each second; the filter drops the silence from 2.2 to 2.7
  // s. Commas are escaped because ffmpeg would otherwise split filters at them.
  makeFile('dropout.webm', [
    ...['-f', 'lavfi', '-i', 'color=gray:s=64x36:r=25:d=5'],
    ...['-f', 'lavfi', '-i', 'aevalsrc=0.5*sin(6283*t)*lt(mod(t\\,1)\\,0.1):s=44100:d=5'],
    ...['-af', 'aselect=not(between(t\\,2.2\\,2.7))', '-c:v', 'libvpx', '-c:a', 'libvorbis'],
  ])
  const [mediaId] = await importAll(['dropout.webm'])
  // The test before leaves its project here; force keeps the removal quiet when there is none.
  rmSync(join(folder, 'project.json'), { force: true })
  await engine('project', 'create', '--out', 'project.json')
  const clip = { op: 'addClip', mediaId, from: 0, durationInFrames: 140 }
  expect(await engine('edit', JSON.stringify([clip]), ...PROJECT)).toMatchObject({ exit: 0 })
  const sound = ['--audio-only', '--lufs', 'off', '--out', 'dropout.wav']
  await engine('render', 'project.json', ...sound, '--workspace', 'library')
  const samples = samplesOf('dropout.wav')
  // If the gap were closed, the beep of second 3 would come near 2.5. When nothing is loud,
  // findIndex gives -1 and the check below fails.
  const firstLoud = samples.findIndex((value, at) => at > 2.5 * MIX_RATE && Math.abs(value) > 0.1)
  expect(firstLoud / MIX_RATE).toBeCloseTo(3, 1)
})

function samplesOf(name: string): Float32Array {
  // Node's default limit of 1 MiB is too small: four tones of 6 s at 48000 samples of 4 bytes are
  // about 4.6 MB.
  const bytes = execFileSync(
    FFMPEG,
    ['-v', 'error', '-i', join(folder, name), '-vn', '-ac', '1', '-ar', String(MIX_RATE), '-f', 'f32le', '-'],
    { maxBuffer: 2 ** 28 },
  )
  // The copy has a buffer of its own that starts at the first sample; a Node Buffer may be a slice
  // of a larger one.
  return new Float32Array(new Uint8Array(bytes).buffer)
}
