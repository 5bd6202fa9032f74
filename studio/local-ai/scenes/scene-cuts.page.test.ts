import { expect, it } from 'vitest'
import { drawSpots, makeDrawnFilm } from '@/executor/tracking/drawn-film-fixture'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { findSceneCuts } from './scene-cuts'

it('finds the cuts of a film', async () => {
  const size = { width: 192, height: 108 }
  const film = await makeDrawnFilm({ ...size, fps: 25, frames: 50 }, (context, frame) => {
    drawSpots(context, { x: -frame, y: 0, width: 260, height: 108 }, frame < 13 ? 1 : 2, 30)
    context.fillStyle = frame < 13 ? 'rgb(200 60 0 / 50%)' : frame < 37 ? 'rgb(0 60 200 / 50%)' : '#102010'
    context.fillRect(0, 0, 192, 108)
  })
  mediaBlobUrls.acquire('film', film)
  const { signal } = new AbortController()
  const cuts = await findSceneCuts('film', { start: 0, end: 2 }, { signal })
  expect(cuts.map(({ time }) => Math.round(time * 25))).toEqual([13, 37])
  expect(await findSceneCuts('film', { start: 0.8, end: 1.3 }, { signal })).toEqual([])
})
