/*
 * Exports films from differing sources and reads back what was written: bytes, packet sizes or the
 * number in each picture. Together the tests cover the worker and the page, copying without
 * encoding, uneven and late timestamps, other sizes, a turned film and a custom shader. What
 * should be seen is worked out from the source's timestamps, not taken from an earlier export.
 */
import { ALL_FORMATS, BlobSource, EncodedPacketSink, Input } from 'mediabunny'
import { expect, it } from 'vitest'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import { retimeFilm } from '@/media/frames/retimed-film-fixture'
import { makeTestVideo } from '@/media/media-fixture'
import {
  exportFilm,
  makeClipAlone,
  readPictures,
  SIZE,
  storeExportsIn,
  withoutWorker,
} from './film-export-fixture'

storeExportsIn('film-export-sources')

it('writes the same file in the worker and on the page, and copies an untouched one', async () => {
  const file = await makeTestVideo({ ...SIZE, fps: 30, frames: 30, format: 'mp4', sound: true })
  const composition = makeClipAlone(URL.createObjectURL(file), 30)
  const inWorker = await exportFilm(composition)
  const onPage = await withoutWorker(() => exportFilm(composition))
  expect([inWorker.renderPath, onPage.renderPath]).toEqual(['worker', 'main-thread'])
  const [first, second] = await Promise.all(
    [inWorker, onPage].map(async ({ result }) => new Uint8Array(await result.blob.arrayBuffer())),
  )
  expect(first).toEqual(second)

  // The list equals the set of its rounded-down values only if it holds whole numbers without
  // repeats; [0, 50, 50] or [0.5] would fail.
  const told: number[] = []
  const copied = await exportFilm(composition, { smartCopy: true }, (percent) => told.push(percent))
  // A long film has too many packets to tell the page of each.
  expect(told).toEqual([...new Set(told.map(Math.floor))])
  // Equal packet sizes in equal order show that the pictures were copied, as encoding them anew
  // would hardly give the same sizes.
  const packetsOf = async (film: Blob) => {
    const input = new Input({ source: new BlobSource(film), formats: ALL_FORMATS })
    const sizes: number[] = []
    for await (const packet of new EncodedPacketSink((await input.getPrimaryVideoTrack())!).packets()) {
      sizes.push(packet.byteLength)
    }
    return sizes
  }
  expect(await packetsOf(copied.result.blob)).toEqual(await packetsOf(file))
})

it('shows each frame once from films of other rates, starts, directions and sizes', {
  timeout: 60_000,
}, async () => {
  const count = 12
  const frames = Array.from({ length: count }, (_, frame) => frame)
  const film = await makeTestVideo({ ...SIZE, fps: 30, frames: count, format: 'mp4' })
  // Phones hold a picture longer in the dark, and some cameras begin late.
  const varying = frames.map((frame) => (frame + [0, 0.4, 0.7][frame % 3]!) / 30)
  // Starts 3 frames, or 0.1 s, after time 0.
  const late = frames.map((frame) => (frame + 3) / 30)
  const heard = await makeTestVideo({ ...SIZE, fps: 30, frames: count, format: 'mp4', sound: true })
  // Gives the picture due in each output frame: the last one that has begun by the middle of the
  // frame. With the uneven times 0, 1.4, 2.7 and 3 in frames, output frames 0 to 3 show 0, 1, 1
  // and 3. Before a late film begins the search gives -1, and `Math.max` turns this into the first
  // picture.
  const onScreen = (times: readonly number[]) =>
    frames.map((frame) =>
      Math.max(
        0,
        times.findLastIndex((time) => time <= (frame + 0.5) / 30),
      ),
    )
  const sources = [
    [await retimeFilm(film, { times: varying }), onScreen(varying)],
    [await retimeFilm(heard, { times: late }), onScreen(late)],
    [await makeTestVideo({ width: 161, height: 91, fps: 30, frames: count, format: 'webm' }), frames],
    [
      await makeTestVideo({
        width: SIZE.width * 2,
        height: SIZE.height * 2,
        fps: 30,
        frames: count,
        format: 'mp4',
      }),
      frames,
    ],
  ] as const
  for (const [source, expected] of sources) {
    const { result } = await exportFilm(makeClipAlone(URL.createObjectURL(source), count))
    const pictures = await readPictures(result.blob)
    // Arrays have to match in length as well, so a missing or an extra frame fails too.
    expect(pictures).toMatchObject({ size: SIZE, frames: expected.map((number) => ({ number })) })
  }

  const upright = makeClipAlone(URL.createObjectURL(await retimeFilm(film, { rotation: 90 })), count)
  const size = { width: SIZE.height, height: SIZE.width }
  const clip = upright.tracks[0]!.items[0]!
  // The turned film is 90 wide and 160 high. Clip, composition and output size all have to swap
  // their sides, or the picture would be fitted into a shape that is not its own.
  Object.assign(clip, { transform: { ...clip.transform, ...size } })
  const { result } = await exportFilm({ ...upright, ...size }, { resolution: size })
  const turned = await readPictures(result.blob, -90)
  expect(turned).toMatchObject({ size, frames: frames.map((number) => ({ number })) })
})

it('draws the shaders of the project in the worker', async () => {
  // Taking both coordinates from 1 is a half turn: (0.1, 0.2) reads from (0.9, 0.8). That is why
  // the pictures are turned by 180 degrees before their numbers are read.
  const source = 'fn shade() -> vec4f { return source(1.0 - fx.uv); }'
  const shader = normalizeCustomShader({ id: 'upside-down', kind: 'effect', source })!
  const film = await makeTestVideo({ ...SIZE, fps: 30, frames: 5, format: 'mp4' })
  const composition = { ...makeClipAlone(URL.createObjectURL(film), 5), shaders: [shader] }
  // The effect finds its shader by `shader-` and the shader's id, so this name and the id above
  // have to agree.
  const effect = { type: 'gpu-effect', gpuEffectType: 'shader-upside-down', params: {} } as const
  Object.assign(composition.tracks[0]!.items[0]!, { effects: [{ id: 'turn', enabled: true, effect }] })
  const { result, renderPath } = await exportFilm(composition)
  expect(renderPath).toBe('worker')
  expect((await readPictures(result.blob, 180)).frames.map(({ number }) => number)).toEqual([0, 1, 2, 3, 4])
})
