/*
 * Tests the capture of web pages in a real capture window against small sites served on this
 * machine. `capture` opens a window of 640 by 480 for each run and writes into a new folder, so a
 * test can compare the returned record with the files. The pages are hostile on purpose: they
 * break built-in functions, redirect, embed forbidden addresses or never stop running.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { makeFolder } from '@/headless/lib/workspace-fixture'
import { capturePage } from './capture-page'
import { openCaptureWindow } from './capture-window'
import { headlessPages } from './headless-pages'
import { serveSite } from './site-fixture'

const SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="60"/>'
const PICTURE = `data:image/svg+xml,${encodeURIComponent(SVG)}`

/** It scrolls smoothly, asks, opens windows, and breaks what a reader of the page would use. */
const ARTICLE = `<!doctype html><html lang="en"><head><title> The  harbour </title>
<meta property="og:description" content="Second"><meta name="description" content="A walk">
<link rel="license" href="/cc-by"></head>
<body style="margin:0;scroll-behavior:smooth"><div role="banner"><p>Menu</p></div>
<article><h1>Boats</h1><ul><li><p>One</p></li><li>Two</li></ul><p style="opacity:0">Hidden</p>
<img src="${PICTURE}" alt="A boat"><img src="${PICTURE}" width="0"></article>
<div style="height:3400px"></div><img loading="lazy" src="/late.svg" alt="Late"><footer><p class="author">Mara</p></footer>
<script>
  document.querySelectorAll = Array.prototype.push = () => { throw new Error('mine') }
  window.open('/popup')
  alert('Stay')
</script></body></html>`

/**
 * Lets the window reach the test sites at 127.0.0.1. Other loopback addresses stay forbidden,
 * which the last test relies on.
 */
const isHere = (address: string) => address === '127.0.0.1'

async function capture(url: string, options: object = {}) {
  const out = makeFolder()
  const window = await openCaptureWindow(headlessPages(), 640, 480, isHere)
  const result = await capturePage(window, { url, out, maxScreens: 10, scrollSeconds: 0, ...options })
  return { out, ...result }
}

it('turns a page into screens, a ride and a record of its texts, whatever its scripts do', async () => {
  const site = await serveSite({
    '/a': (_, response) => response.writeHead(302, { Location: '/b' }).end(),
    '/b': ARTICLE,
    '/late.svg': (_, response) => {
      // The headers go out at once and the picture 300 ms later. It is also lazy and lies below a
      // gap of 3400 pixels, so it is missing from the record if the capture doesn't wait for it.
      response.writeHead(200, { 'Content-Type': 'image/svg+xml' })
      setTimeout(() => response.end(SVG), 300)
    },
  })
  // A ride of 0.1 seconds at 30 frames per second makes the 3 frames expected below.
  const { out, textMap, provenance } = await capture(`${site.url}/a`, { scrollSeconds: 0.1 })
  expect(textMap).toMatchObject({
    url: `${site.url}/b`,
    title: 'The harbour',
    lang: 'en',
    viewport: { width: 640, height: 480 },
    meta: { description: 'A walk', author: 'Mara', license: '/cc-by' },
    scroll: { folder: 'scroll', fps: 30, frames: 3 },
  })
  // The paragraph with opacity 0 is left out, and the list item that wraps a paragraph counts
  // once, as that paragraph.
  expect(textMap.blocks.map(({ kind, text, region }) => [kind, text, region])).toEqual([
    ['paragraph', 'Menu', 'header'],
    ['heading', 'Boats', 'main'],
    ['paragraph', 'One', 'main'],
    ['list-item', 'Two', 'main'],
    ['paragraph', 'Mara', 'footer'],
  ])
  // Three pictures are in the page; the one with width 0 doesn't count.
  expect(textMap.images.map(({ alt }) => alt)).toEqual(['A boat', 'Late'])
  const reach = textMap.page.height - 480
  // Screens are a window height apart, as in 5 × 480 = 2400 and 6 × 480 = 2880. The last one stops
  // at the end of the page and may overlap the one before.
  expect(textMap.screens.map(({ scrollY }) => scrollY).slice(-3)).toEqual([2400, 2880, reach])
  expect(provenance).toMatchObject({ sourceUrl: `${site.url}/a`, author: 'Mara', license: '/cc-by' })

  expect(JSON.parse(readFileSync(join(out, 'text-map.json'), 'utf8'))).toEqual(textMap)
  expect(readdirSync(join(out, 'scroll'))).toEqual(['frame-00001.jpg', 'frame-00002.jpg', 'frame-00003.jpg'])
  const png = readFileSync(join(out, 'screen-05.png'))
  // A PNG holds its width and height as big-endian numbers at bytes 16 and 20.
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([640, 480])
  expect(site.asked).not.toContain('GET /popup')
})

it('takes one screen of a short page, and no ride', async () => {
  const site = await serveSite({ '/': '<p>Short</p>' })
  const { out, textMap } = await capture(`${site.url}/`, { scrollSeconds: 5 })
  // The page fits into one screen, so the 5 seconds asked for yield neither a ride nor its folder.
  expect([textMap.screens, textMap.scroll]).toEqual([[{ file: 'screen-01.png', scrollY: 0 }], undefined])
  expect(readdirSync(out)).toEqual(['screen-01.png', 'text-map.json'])
})

it('follows no page into the network, reads nothing of it there, and ends when it is told to', async () => {
  const inside = await serveSite({ '/secret': 'secret' })
  // The same port under another loopback address, which `isHere` does not admit.
  const secret = `${inside.url.replace('127.0.0.1', '127.0.0.2')}/secret`
  const site = await serveSite({
    '/away': (_, response) => response.writeHead(302, { Location: secret }).end(),
    '/frame': `<p>Around</p><iframe src="${secret}"></iframe>`,
    '/stuck': '<p>Stuck</p><script>setTimeout(() => { for (;;); }, 50)</script>',
  })
  await expect(capture(`${site.url}/away`)).rejects.toThrow('127.0.0.2 is an address of this computer')
  // A forbidden frame doesn't fail the capture, unlike a redirect of the page itself; the check
  // below shows that neither was fetched.
  await capture(`${site.url}/frame`)
  expect(inside.asked).toEqual([])
  // After 50 ms the page's script loops forever and the page can't answer any more, so the signal
  // has to end the capture from outside.
  const stopped = capture(`${site.url}/stuck`, { signal: AbortSignal.timeout(1500) })
  await expect(stopped).rejects.toThrow('The capture was stopped.')
})
