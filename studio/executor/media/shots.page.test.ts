/*
 * Runs the shot tools on a drawn film of 120 frames at 30 fps, whose cuts fall on frames 37 and
 * 97, so at 1.233 and 3.233 s. The tests share that film, the media store and the memory of what
 * was watched, and some lean on what an earlier one left behind. They go from the light of single
 * pictures to whole shots, the project's log and the cuts of a part.
 */
import { beforeAll, expect, it } from 'vitest'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { openEditor, startRun } from '../core/editor-fixture'
import { drawSpots, makeDrawnFilm } from '../tracking/drawn-film-fixture'
import { changeShotLog } from './shot-log'
import { watchFilm } from './shot-worker'
import { cutsWithin, understandVideoShots } from './shots'

const FPS = 30
const SIZE = { width: 320, height: 180 }
const { signal } = new AbortController()
const media = {
  id: 'film',
  fileName: 'film.mp4',
  mimeType: 'video/mp4',
  duration: 4,
  fps: FPS,
} as MediaMetadata

let film: File

/** Two seconds of a hum, the second with its tops cut off. */
function hum(at: number): number {
  const wave = 0.5 * Math.sin(at / 3)
  // In the second second the doubled wave would reach 1 and is held at 0.45. Silence follows from
  // 2 s on, which is why the third shot has no loudness.
  return at < 16_000 ? wave : at < 32_000 ? Math.max(-0.45, Math.min(0.45, 2 * wave)) : 0
}

/** A locked-off shot, a pan to the right from frame 37 on, and a dark shot from frame 97 on. */
beforeAll(async () => {
  await openTestWorkspace()
  const samples = Float32Array.from({ length: 4 * 16_000 }, (_, at) => hum(at))
  const draw = (context: OffscreenCanvasRenderingContext2D, frame: number) => {
    if (frame < 37) {
      drawSpots(context, { x: 0, y: 0, ...SIZE }, 1, 30)
    } else if (frame < 97) {
      // The left edge goes from 0 at frame 37 to -59 at frame 96. At 480 wide, the right edge is
      // then still at 421, beyond the 320 of the picture.
      drawSpots(context, { x: 37 - frame, y: 0, width: 480, height: 180 }, 2, 30)
      context.fillStyle = 'rgb(255 60 0 / 60%)'
      context.fillRect(0, 0, 320, 180)
    } else {
      context.fillStyle = '#020202'
      context.fillRect(0, 0, 320, 180)
    }
  }
  film = await makeDrawnFilm({ ...SIZE, fps: FPS, frames: 120 }, draw, { samples, sampleRate: 16_000 })
  mediaBlobUrls.acquire('film', film)
  MediaLibraryStore.getState().replaceMediaItems([media])
})

it('tells the light of every picture without drawing any', async () => {
  const { times, luma, range, change } = (await watchFilm('film', { start: 1, end: 4 }, signal))!
  // Three seconds at 30 fps are 90 pictures, the last of them frame 119 at 3.967 s.
  expect([times.length, times[0], times.at(-1)]).toEqual([90, expect.closeTo(1, 3), expect.closeTo(3.967, 2)])
  // Between frame 96 at 3.2 s and frame 97 at 3.233 s, so this finds the first dark picture.
  const dark = times.findIndex((time) => time > 3.22)
  expect([luma[dark - 1]! > 30, luma[dark]! < 8, range[dark]! < 8]).toEqual([true, true, true])
  expect([change[3]! < 1, change[20]! > 1, change[dark + 5]! < 0.05]).toEqual([true, true, true])
})

it('knows a part of what it has watched', async () => {
  const range = { start: 1.51, end: 3.4 }
  // The slice is another Blob, so it has to be watched itself, while the 1 to 4 s watched in the
  // test above cover this range of the film. The start lies between two frames: the part has to
  // begin with the picture already showing, frame 45 at 1.5 s.
  mediaBlobUrls.acquire('copy', film.slice())
  const [known, watched] = [await watchFilm('film', range, signal), await watchFilm('copy', range, signal)]
  expect(known).toEqual(watched)
})

it('finds the shots of a film to the frame, and what the camera does in each', async () => {
  // Sound is only listened to when a codec is named, and the shared media record has none.
  const shots = await understandVideoShots({ ...media, audioCodec: 'pcm-s16' }, signal)
  expect(shots).toMatchObject([
    {
      n: 1,
      start: 0,
      end: 1.233,
      motion: 'static',
      soft: false,
      loudness: expect.closeTo(-9, 0),
      clipped: { audio: 0 },
    },
    {
      n: 2,
      start: 1.233,
      end: 3.233,
      motion: 'pan right',
      soft: false,
      clipped: { audio: expect.closeTo(0.27) },
    },
    {
      n: 3,
      start: 3.233,
      end: 4,
      motion: 'static',
      soft: true,
      loudness: null,
      clipped: { shadows: expect.closeTo(1) },
    },
  ])
})

it('logs the shots of the library, keeps notes on them, and shows them again', async () => {
  openEditor('project')
  await openTestWorkspace()
  MediaLibraryStore.setState({ currentProjectId: 'project', isLoading: false })
  const broken = { ...media, id: 'broken', fileName: 'broken.mp4' }
  // The unreadable asset stands first; the film after it still has to be logged.
  MediaLibraryStore.getState().replaceMediaItems([broken, media])
  mediaBlobUrls.acquire('film', film)
  mediaBlobUrls.acquire('broken', new File(['no film'], 'broken.mp4', { type: 'video/mp4' }))
  const { call } = startRun()
  const logged = await call('understand_media', {})
  expect(logged.summary).toContain('Could not be read: broken.mp4.')
  expect(logged.summary).toContain('Logged 3 shots in 1 asset (0 reused) to authoring/shot-log.json.')
  expect(logged.data).toMatchObject({
    lines: [/#1 0.00–1.23s/, /pan right/, /black/].map((text) => expect.stringMatching(text)),
  })
  await call('understand_media', { notes: [{ assetId: 'film', shot: 2, text: 'A street' }] })
  const again = await call('understand_media', { assetIds: ['film'] })
  expect(again.summary).toContain('(1 reused)')
  expect((again.data as { lines: string[] }).lines[1]).toMatch(/A street$/)
  // These come from the log, as the starts of its shots without the first, whose start is no cut.
  expect(await cutsWithin('project', 'film', 0, 4, signal)).toEqual([1.233, 3.233])

  // As after a call that was stopped before it wrote the log.
  await changeShotLog('project', ({ assets }) => void delete assets.film)
  const replaceFile = (file: File) => {
    mediaBlobUrls.invalidate('film')
    mediaBlobUrls.acquire('film', file)
  }
  replaceFile(new File(['no film'], 'film.mp4', { type: 'video/mp4' }))
  // The log entry is gone and the file holds no film, so three shots can only come from a result
  // kept elsewhere.
  const found = await call('understand_media', { assetIds: ['film'] })
  expect(found.summary).toContain('Logged 3 shots in 1 asset (0 reused)')
  // The next test reads pictures from this file again.
  replaceFile(film)
})

it('finds the cuts of a part', async () => {
  // Nothing is logged for this project, so the film is sampled every half second from 1.1 s. The
  // change between 1.1 and 1.6 s is narrowed down to frame 37.
  expect(await cutsWithin('other', 'film', 1.1, 3.1, signal)).toEqual([1.233])
  await expect(cutsWithin('other', 'gone', 0, 1, signal)).rejects.toThrow()
})
