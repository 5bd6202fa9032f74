/*
 * Searches a drawn film of two seconds through the real worker and checks the cuts, the progress
 * and what is saved. The film is made once and registered under the media id, from which the
 * search gets its source. Only the answers of the comparing model are faked.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { drawSpots, makeDrawnFilm } from '@/executor/tracking/drawn-film-fixture'
import { answerForWorker } from '@/media/workers/page-worker-fixture'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { readAiOutput } from '@/storage/workspace/ai-outputs'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import type { VerdictAnswer, VerifyRequest } from '../descriptions/before-after'
import { findSceneCuts } from './scene-cuts'

const media = { id: 'film', mimeType: 'video/mp4', duration: 2 }
const whole = { start: 0, end: 2 }
const { signal } = new AbortController()
const framesOf = (cuts: readonly { time: number }[]) => cuts.map(({ time }) => Math.round(time * 25))

/** Another place from frame 13 on, where the light goes out at frame 37. */
beforeAll(async () => {
  await openTestWorkspace()
  const size = { width: 192, height: 108 }
  const film = await makeDrawnFilm({ ...size, fps: 25, frames: 50 }, (context, frame) => {
    // The spots move one pixel a frame; at 260 px wide they still cover the 192 px picture at the
    // last frame, 49. Their kind changes at 13 only, so 37 is a change of light.
    drawSpots(context, { x: -frame, y: 0, width: 260, height: 108 }, frame < 13 ? 1 : 2, 30)
    context.fillStyle = frame < 13 ? 'rgb(200 60 0 / 50%)' : frame < 37 ? 'rgb(0 60 200 / 50%)' : '#102010'
    context.fillRect(0, 0, 192, 108)
  })
  mediaBlobUrls.acquire('film', film)
})

it('finds the cuts of a film, or of a part', async () => {
  expect(framesOf(await findSceneCuts(media, whole, { method: 'histogram', signal }))).toEqual([13, 37])
  // Frames 20 to 32, between the cuts at 13 and 37.
  const part = { start: 0.8, end: 1.3 }
  expect(await findSceneCuts(media, part, { method: 'histogram', signal })).toEqual([])
})

it('leaves out cuts across which a model sees one shot', async () => {
  const adapter = { features: new Set(['shader-f16']) } as object as GPUAdapter
  vi.spyOn(navigator.gpu, 'requestAdapter').mockResolvedValue(adapter)
  answerForWorker<VerifyRequest, VerdictAnswer>('before-after.worker', async ({ after }, task) => {
    const picture = await createImageBitmap(after)
    const context = new OffscreenCanvas(1, 1).getContext('2d')!
    context.drawImage(picture, 0, 0, 1, 1)
    const [, , blue] = context.getImageData(0, 0, 1, 1).data
    // Judges by the picture 0.2 s after the cut: the dark one has a blue of 16 and gets a yes,
    // which removes the cut at 37. After frame 13 the half-covering blue alone adds 100, so that
    // cut stays.
    task.answer({ type: 'verdict', text: blue! < 50 ? 'Yes, the light went out.' : 'No.' })
  })
  const shares: number[] = []
  const onProgress = (share: number) => void shares.push(share)
  expect(framesOf(await findSceneCuts(media, whole, { method: 'adaptive', signal, onProgress }))).toEqual([
    13,
  ])
  // Equal to its own sorted copy, so the progress never falls, and it ends at 1.
  expect([shares, shares.at(-1)]).toEqual([shares.toSorted((a, b) => a - b), 1])
  // Saved because the range covers the whole film; 0.52 s is frame 13 of 25 a second.
  expect((await readAiOutput('film', 'scenes'))?.data).toMatchObject({
    method: 'adaptive',
    verificationModel: 'gemma-4-e4b',
    cuts: [{ timeSec: 0.52 }],
  })
})
