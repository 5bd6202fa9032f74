/*
 * Pins down how export settings are resolved against a given list of encodable codecs, and which
 * render path is predicted for a composition. The first tables feed one base request with small
 * changes through `resolve` and compare codec, container and sound codec, or the wording of the
 * refusal. Since the list is handed in, no result there depends on what the machine running the
 * tests can encode. The last block builds real compositions with one image and reads the checks
 * that the prediction leaves behind.
 */
import type { VideoCodec } from '@quobrix/agent-core/export-formats'
import { describe, expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import type { ExportComposition, ExportSettings } from '../records'
import { convertTimelineToComposition } from './export-composition'
import { type ExportCheck, predictRenderPath, resolveExportSettings } from './preflight'

/**
 * No container and no colour space are set here, so a case that leaves them out tests what happens
 * when nobody chose them.
 */
const settings: ExportSettings = {
  mode: 'video',
  codec: 'h264',
  quality: 'high',
  resolution: { width: 1920, height: 1080 },
  frameRate: 30,
}

/**
 * Handing over the list skips the browser probe, even when it is empty.
 */
const resolve = (choices: Partial<ExportSettings>, supported: VideoCodec[]) =>
  resolveExportSettings({ ...settings, ...choices }, 30, supported)

// The columns are the case's name, what differs from the base settings, the codecs that can be
// encoded, and the codec, container and sound codec expected.
it.each<[string, Partial<ExportSettings>, VideoCodec[], string]>([
  ['what was asked for', { codec: 'h264' }, ['avc', 'vp9'], 'avc mp4 aac'],
  ['another codec of the chosen container', { codec: 'vp9', videoContainer: 'mp4' }, ['avc'], 'avc mp4 aac'],
  [
    'a codec that its container holds',
    { codec: 'h264', videoContainer: 'webm' },
    ['avc', 'vp9'],
    'vp9 webm opus',
  ],
  ['another container when none was chosen', { codec: 'h264' }, ['vp9'], 'vp9 webm opus'],
  ['ten bits as VP9 alone', { codec: 'h264', colorSpace: 'hdr-pq' }, ['avc', 'vp9'], 'vp9 webm opus'],
])('writes %s', async (_, choices, supported, expected) => {
  const resolved = await resolve(choices, supported)
  // Narrows the union for the lines below and shows the reason when a case is refused by mistake.
  if ('error' in resolved) throw new Error(resolved.error.message)
  const { codec, container, audioCodec } = resolved.clientSettings
  expect(`${codec} ${container} ${audioCodec}`).toBe(expected)
  // The request says `h264` where the result says `avc`, so the names are matched first. A colour
  // space also counts as asked: the ten-bit case turns h264 into vp9 without reporting a fallback.
  const isAsked = codec === (choices.codec === 'h264' ? 'avc' : choices.codec) || choices.colorSpace
  expect(resolved.codecFallback).toBe(isAsked ? undefined : codec)
})

// The two ten-bit cases offer vp9, so it is their container or their size that is refused and not
// a lack of codecs.
it.each<[string, Partial<ExportSettings>, VideoCodec[], string]>([
  [
    'a chosen container that nothing fits',
    { codec: 'hevc', videoContainer: 'mov' },
    ['vp9'],
    'The selected MOV format is not supported in this browser. Try a different format or codec.',
  ],
  ['no codec at all', {}, [], 'No supported video codecs available in this browser'],
  [
    'ten bits in another container',
    { colorSpace: 'rec2020', videoContainer: 'mp4' },
    ['vp9'],
    'This colour space is written as WebM only. Choose WebM or another colour space.',
  ],
  [
    'ten bits with odd sides',
    { colorSpace: 'hdr-hlg', resolution: { width: 1921, height: 1080 } },
    ['vp9'],
    'This colour space needs an even width and height.',
  ],
])('refuses %s', async (_, choices, supported, message) => {
  expect(await resolve(choices, supported)).toMatchObject({ error: { message } })
})

it('rounds odd sides up for codecs that pair their pixels, and for those alone', async () => {
  const odd = { resolution: { width: 1081, height: 607 } }
  expect(await resolve(odd, ['avc'])).toMatchObject({
    clientSettings: { resolution: { width: 1082, height: 608 } },
  })
  // The same 1081 by 607 that becomes 1082 by 608 for avc must come back unchanged for vp9.
  expect(await resolve({ ...odd, codec: 'vp9' }, ['vp9'])).toMatchObject({ clientSettings: odd })
})

it('asks for no video codec when sound is all there is', async () => {
  const resolved = await resolveExportSettings({ ...settings, mode: 'audio', audioContainer: 'wav' }, 30)
  expect(resolved).toMatchObject({
    clientSettings: { container: 'wav', audioCodec: 'pcm-s16', subtitleMode: 'off' },
  })
  // No list was handed in either, so the missing property shows that the function returned before
  // it looked for video codecs.
  expect(resolved).not.toHaveProperty('supportedVideoCodecs')
})

describe('where the export will render', () => {
  // The label is also the id and is all that differs between the pictures, so `a.png` and `a.gif`
  // are told apart by name.
  const picture = (label: string) =>
    convertTimelineToComposition({
      tracks: [],
      items: [
        { id: label, type: 'image', trackId: 'V1', from: 0, durationInFrames: 30, label } as TimelineItem,
      ],
      transitions: [],
      keyframes: [],
      fps: 30,
      width: 1920,
      height: 1080,
      compositions: [],
    })

  // The GIF appears twice: it keeps a video off the worker, but not an export of sound alone,
  // where no picture is drawn.
  it.each<[string, ExportComposition, Partial<Parameters<typeof predictRenderPath>[0]>, string[]]>([
    ['smart-copy', picture('a.png'), { smartCopyActive: true }, []],
    ['worker', picture('a.png'), {}, ['worker-export-ready']],
    ['main-thread', picture('a.gif'), {}, ['worker-animated-image-fallback']],
    ['worker', picture('a.gif'), { settings: { mode: 'audio' } }, ['worker-export-ready']],
    ['main-thread', picture('a.png'), { workerAvailable: false }, ['worker-unavailable-fallback']],
  ])('is the %s', (path, composition, options, ids) => {
    // The prediction appends to the list it is given, so each case needs a fresh one.
    const checks: ExportCheck[] = []
    const request = {
      smartCopyActive: false,
      workerAvailable: true,
      settings,
      composition,
      checks,
      ...options,
    }
    expect(predictRenderPath(request)).toBe(path)
    expect(checks.map(({ id }) => id)).toEqual(ids)
  })
})
