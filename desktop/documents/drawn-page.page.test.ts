/*
 * Paints imitations of a document viewer, a dark background with a page in a stepped shadow, and
 * checks that cutOutPage finds the exact size of the page. The page crosses the middle row and the
 * middle column, where cutOutPage looks for its edges.
 */
import { expect, test } from 'vitest'
import { cutOutPage } from './drawn-page'

const BACKGROUND = 40
/**
 * From the outermost ring inwards. The drops from 40 are 1, 2, 0, 2, 2 and 2, all within a tenth
 * of the background, which cutOutPage still takes for shadow.
 */
const SHADOW = [39, 37, 37, 35, 33, 31]

test.each([
  ['white', '#fff'],
  ['black', '#000'],
  ['as dark as the shadow', '#1d1d1d'],
  ['as dark as what surrounds it', '#282828'],
])('a page that is %s is cut out of its shadow', async (_, colour) => {
  const page = { left: 60, top: 6, width: 300, height: 200 }
  const picture = await drawViewer((context) => {
    // Each ring is painted over the larger one before it, with margins from 6 down to 1, so one
    // pixel of each shade stays visible.
    SHADOW.forEach((shade, step) => {
      const margin = SHADOW.length - step
      context.fillStyle = `rgb(${shade} ${shade} ${shade})`
      context.fillRect(
        page.left - margin,
        page.top - margin,
        page.width + 2 * margin,
        page.height + 2 * margin,
      )
    })
    context.fillStyle = '#f8f8f8'
    // A light strip of 15 pixels at the right edge, within the 20 that cutOutPage cuts off as a
    // scrollbar.
    context.fillRect(405, 0, 15, 212)
    context.fillStyle = colour
    context.fillRect(page.left, page.top, page.width, page.height)
  })
  const cut = await cutOutPage(picture)
  expect([cut?.width, cut?.height]).toEqual([page.width, page.height])
})

test('a viewer that shows nothing yet has no page', async () => {
  expect(await cutOutPage(await drawViewer(() => {}))).toBeNull()
})

async function drawViewer(draw: (context: OffscreenCanvasRenderingContext2D) => void): Promise<string> {
  const canvas = new OffscreenCanvas(420, 212)
  const context = canvas.getContext('2d')!
  context.fillStyle = `rgb(${BACKGROUND} ${BACKGROUND} ${BACKGROUND})`
  context.fillRect(0, 0, canvas.width, canvas.height)
  draw(context)
  const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))
}
