/*
 * Draws the poster of a scene that is blue at exactly one second and red at other times, then
 * reads the colour back from the tile, which shows the moment that was drawn. Unmounting must make
 * the picture's address invalid.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { graphicPorts } from '@/creation/graphics/ports'
import { makeClip } from '@/document/core/timeline-fixture'
import type { GraphicItem } from '@/document/records'
import { makeScene } from '@/storage/workspace/scene-fixture'
import { GraphicPoster } from './graphic-poster'

test('a graphic clip shows how its scene looks a second in', async () => {
  const source = makeScene({
    javascript:
      'const renderGraphicFrame = ({ time }) => { document.body.style.background = time === 1 ? "blue" : "red" }',
  })
  graphicPorts.readScene = async () => ({ source, assets: [] })
  const scene = { ...source, projectId: 'film', revision: '0'.repeat(64), assetIds: [] }
  // The clip starts at 90 and has 60 frames, so the poster takes frame 90 + min(59, 30) = 120, one
  // second in.
  const item = makeClip('title', 'V1', 90, 150, {
    type: 'graphic',
    scene,
    values: {},
    sourceStart: 0,
    sourceEnd: 60,
    sourceFps: 30,
  }) as GraphicItem
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  root.render(<GraphicPoster item={item} fps={30} />)

  const tiles = await vi.waitUntil(() => host.querySelector<HTMLElement>('[data-graphic-thumbnail]'), 20_000)
  // Cuts off the five characters of url(" in front and the two of ") behind.
  const address = tiles.style.backgroundImage.slice(5, -2)
  const picture = await createImageBitmap(await (await fetch(address)).blob())
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  // The whole picture is squeezed into one pixel, whose colour stands for all of it.
  context.drawImage(picture, 0, 0, 1, 1)
  const [red, , blue] = context.getImageData(0, 0, 1, 1).data
  expect([red! < 20, blue! > 235]).toEqual([true, true])

  root.unmount()
  await expect(fetch(address)).rejects.toThrow()
})
