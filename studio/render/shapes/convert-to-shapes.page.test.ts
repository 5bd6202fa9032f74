/*
 * Converts layers of the timeline into shape layers and checks by pixels that nothing visible
 * changes. The text and stroke tests render the timeline, convert its one layer and render again;
 * the drawing tests compare the converted layers with the SVG as the browser itself draws it. Both
 * conversions write to the items store, which pictureOfTimeline reads at each call, so the first
 * picture must be finished before the conversion starts.
 */
import { beforeEach, expect, it } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { ShapeItem, TextItem, TimelineItem } from '@/document/records'
import { parseSvgDocument } from '@/storage/intake/svg-document'
import { convertShapeToLayers } from '@/storage/intake/svg-layers'
import { loadFonts } from '@/text/fonts/loading'
import { FRAME, makeComposition, makeSolid } from '../frame/frame-fixture'
import { createCompositionRenderer } from '../frame/orchestrator'
import { convertToShapes, outlineShapeStroke } from './convert-to-shapes'
import { prepareShapeConversion } from './shape-conversion'
import { outlineStroke, outlineStrokeDrafts } from './stroke-to-fill'

const canvas = { ...FRAME, fps: 30 }

/**
 * Each part has a trap. The sky gradient has no stops of its own and takes the three of the base.
 * Both trees match two fill rules, and seagreen wins as its selector is more specific. They
 * overlap from x 330 to 360, where the group's opacity must not let one show through the other.
 * The round caps add 3.5 to both ends of a dash, so gaps of 9 shrink to 2.
 */
const DRAWING = `<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "about:blank" [ <!ENTITY ns "about:blank"> ]>
<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 640 360">
  <style>
    /* the sky */ .sky { fill: url(#sky) } .hill, .tree > path { fill: #2f6b3a; stroke: #123; stroke-width: 4 }
    g.tree path { fill: seagreen }
  </style>
  <defs>
    <linearGradient id="base"><stop offset="0" stop-color="#1b2a6b"/><stop offset="60%" style="stop-color:#e0705a"/>
      <stop offset="1" stop-color="#ffd9a0" stop-opacity=".8"/></linearGradient>
    <linearGradient id="sky" xlink:href="#base" x1="0" y1="0" x2=".3" y2="1"/>
    <radialGradient id="sun" gradientUnits="userSpaceOnUse" cx="470" cy="110" r="70" fx="450" fy="90">
      <stop offset="0" stop-color="white"/><stop offset="1" stop-color="#ffb000"/></radialGradient>
    <clipPath id="window"><path clip-rule="evenodd" d="M60 60h180v140h-180z M90 90v80h120v-80z"/></clipPath>
    <symbol id="pine" viewBox="0 0 20 30"><path d="M10 0L20 30H0Z"/></symbol>
    <mask id="fade"><rect width="640" height="360" fill="#808080"/></mask>
  </defs>
  <rect class="sky" width="640" height="360"/>
  <circle cx="470" cy="110" r="60" fill="url(#sun)"/>
  <g clip-path="url(#window)" transform="rotate(6 150 130)">
    <rect x="40" y="40" width="220" height="90" fill="#fff"/><rect x="40" y="130" width="220" height="90" fill="#2c3e50"/>
  </g>
  <path class="hill" d="M-20 330 C120 220 220 250 340 300 S 560 240 660 320 V380 H-20Z"/>
  <g class="tree" opacity=".6"><path d="M300 280l30-90 30 90z"/><path d="M330 280l30-90 30 90z"/></g>
  <use xlink:href="#pine" x="420" y="200" width="60" height="90" fill="#7a1f3d"/>
  <g mask="url(#fade)"><rect x="520" y="200" width="80" height="60" rx="14" fill="#00f"/></g>
  <path d="M280 60 q60 -50 120 0 t120 0" fill="none" stroke="#fff" stroke-width="7" stroke-dasharray="18 9"
    stroke-linecap="round" style="mix-blend-mode:overlay"/>
  <path d="M60 250 l40 40 l40 -40" fill="gold" stroke="#a33" stroke-width="10" stroke-linejoin="round" opacity=".7"/>
</svg>`

/**
 * Here lengths, order and fallbacks decide. 5em at font size 20 is a height of 100. The white
 * circle paints its stroke first: that spans radius 25 to 55, but the fill hides it up to 40. A
 * negative dash length makes the list invalid, so that line is solid. The switch must pass over
 * its first rectangle, which would cover the whole drawing in black.
 */
const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 360" style="background-color: #f4ead5" font-size="20">
  <linearGradient id="ink"><stop style="stop-color:#00f;stop-color:color(display-p3 0.2 0.3 0.9)"/>
    <stop offset="1" stop-color="oklch(70% 0.15 40)"/></linearGradient>
  <symbol id="leaf" viewBox="0 0 10 10" opacity=".5"><path d="M0 10Q0 0 10 0Q10 10 0 10" fill="context-fill"/></symbol>
  <rect x="60" y="60" width="120" height="5em" rx="30" fill="none" stroke="url( #ink )" stroke-width="18"/>
  <path d="M230 160L290 60L350 160" fill="gold" stroke="url(#ink)" stroke-width="14" stroke-linejoin="round" opacity=".8"/>
  <rect x="400" y="60" width="100" height="60" transform="rotate(30)" transform-origin="450 90" fill="#276"/>
  <rect x="520" y="60" width="80" height="60" style="transform:scale(.5);transform-box:fill-box;transform-origin:center"/>
  <use href="#leaf" x="60" y="220" width="100" height="100" fill="crimson"/>
  <circle cx="260" cy="270" r="40" fill="#fff" stroke="#a33" stroke-width="30" paint-order="stroke"/>
  <path d="M340 270H460" stroke="#333" stroke-width="12" stroke-dasharray="20 -5"/>
  <switch><rect systemLanguage="xx" width="640" height="360"/><rect x="500" y="230" width="90" height="80" fill="teal"/></switch>
</svg>`

/**
 * The id rule beats both the crimson and the gold one, and gives the ink colour at 40% alpha. The
 * moved rectangle starts outside the view at x 940: halved to 470 and shifted by 10% of 640, it
 * lands at 534. A path length of 10 over 300 units makes each dash 30 long. The path of no length
 * still shows as a dot 50 wide, thanks to its round caps.
 */
const STYLED = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 360">
  <style>
    :root { --ink: #08f } :is(rect, .none):not(.plain) { fill: crimson } :where(#mix) { fill: gold }
    #mix { fill: color-mix(in srgb, var(--ink) 40%, transparent); x: 140px; y: 20px; width: 100px; height: 80px }
    .warm { fill: color-mix(in oklab, yellow, 25% var(--none, blue)) } .hue { fill: color-mix(in oklch, red 30%, lime) }
    .turned { rotate: .125turn; transform-box: fill-box; transform-origin: center } .moved { translate: 10% 20px; scale: 50% }
  </style>
  <linearGradient id="again" x2=".25" spreadMethod="repeat"><stop stop-color="#f00"/><stop offset="1" stop-color="#00f"/></linearGradient>
  <radialGradient id="rings" r=".2" fx=".4" spreadMethod="reflect"><stop stop-color="gold"/><stop offset="1" stop-color="navy"/></radialGradient>
  <rect x="20" y="20" width="100" height="80"/><rect id="mix"/><rect class="plain warm" x="260" y="20" width="60" height="80"/>
  <circle class="hue" cx="370" cy="60" r="36"/><rect class="turned" x="430" y="30" width="80" height="50"/>
  <rect class="moved" x="940" y="40" width="160" height="100"/>
  <rect x="20" y="130" width="200" height="90" style="fill:url(#again)"/><circle cx="300" cy="180" r="50" fill="url(#rings)"/>
  <circle cx="470" cy="180" r="40" fill="none" stroke="url(#again)" stroke-width="24"/>
  <g transform="scale(2 .5)"><circle cx="80" cy="580" r="50" fill="#fd0" stroke="#06c" stroke-width="12"/></g>
  <path pathLength="10" d="M300 300H600" stroke="#000" stroke-width="16" stroke-dasharray="1 1"/>
  <path d="M580 60h0" stroke="#333" stroke-width="50" stroke-linecap="round"/>
</svg>`

beforeEach(() => fillTimeline({ items: [] }))

/**
 * The fields lie over a solid's, one level deep: a transform given here replaces the whole
 * transform, and a type left out stays the solid's.
 */
const place = (item: object) =>
  fillTimeline({ items: [{ ...makeSolid('layer', ''), ...item } as TimelineItem] })

/**
 * Every call draws on a surface of its own, so an earlier picture survives the next one.
 */
async function pictureOfTimeline(): Promise<OffscreenCanvas> {
  const { items, tracks } = ItemsStore.getState()
  const surface = new OffscreenCanvas(FRAME.width, FRAME.height)
  const context = surface.getContext('2d', { willReadFrequently: true })!
  const held = tracks.map((track) => ({
    ...track,
    items: items.filter(({ trackId }) => trackId === track.id),
  }))
  // Blended in sRGB, as the browser blends the SVG drawings that this is compared with.
  const renderer = await createCompositionRenderer(
    makeComposition([], { tracks: held, colorBlending: 'srgb' }),
    surface,
    context,
  )
  await renderer.preload()
  await renderer.renderFrame(0)
  renderer.dispose()
  return surface
}

/** Alike but for the soft pixels of edges. */
function expectSame(before: OffscreenCanvas, after: OffscreenCanvas) {
  const [a, b] = [before, after].map((surface) => {
    // On mid grey a difference in coverage shows as one in colour: a lost white part changes a
    // channel by 127, a lost black one by 128.
    const flat = new OffscreenCanvas(FRAME.width, FRAME.height).getContext('2d')!
    flat.fillStyle = '#808080'
    flat.fillRect(0, 0, FRAME.width, FRAME.height)
    flat.drawImage(surface, 0, 0)
    return flat.getImageData(0, 0, FRAME.width, FRAME.height).data
  })
  const apart = a!.map((value, at) => Math.abs(value - b![at]!))
  const mean = apart.reduce((sum, value) => sum + value, 0) / apart.length
  // The mean catches a faint shift over the whole frame. Alpha is 255 everywhere by now, so a
  // quarter of the values add nothing to it.
  expect(mean).toBeLessThan(1)
  // Catches a small part that is plainly wrong, which the mean would water down. Of the 230,400
  // values of a frame of 320 by 180, at most 460 may be this far apart.
  expect(apart.filter((value) => value > 64).length / apart.length).toBeLessThan(0.002)
}

it.each<[string, object]>([
  ['in one colour', {}],
  ['in two colours', { textSpans: [{ text: 'Two ', color: '#ff3355' }, { text: 'tones' }] }],
])('keeps the look of a text %s', async (_, fields) => {
  // Must come before the first picture, or the two could be drawn with different fonts.
  await loadFonts(['Inter'], [700])
  place({
    type: 'text',
    text: 'Two tones',
    fontFamily: 'Inter',
    fontSize: 52,
    fontWeight: 'bold',
    color: '#ffcc00',
    textAlign: 'center',
    textPadding: 10,
    stroke: { width: 3, color: '#203060' },
    backgroundColor: '#70a0ff',
    backgroundRadius: 12,
    textShadow: { offsetX: 4, offsetY: 6, blur: 4, color: '#00000080' },
    transform: { x: 10, y: -5, width: 300, height: 90, rotation: 8, opacity: 0.9 },
    ...fields,
  })
  const before = await pictureOfTimeline()
  const item = ItemsStore.getState().items[0] as TextItem
  const { drafts, box } = await prepareShapeConversion(item, 0, canvas)
  // Pictures would also match if nothing had been converted, so the result counts too: without one
  // this compares undefined with an empty list and fails.
  expect(convertToShapes({ itemId: 'layer', drafts, box, frame: 0, canvas })?.dropped).toEqual([])
  expectSame(before, await pictureOfTimeline())
})

it('keeps the look of a stroke', async () => {
  place({
    shapeType: 'star',
    points: 5,
    cornerRadius: 8,
    fillEnabled: false,
    strokeColor: '#ffaa00',
    strokeWidth: 14,
    strokeLineJoin: 'round',
    transform: { width: 150, height: 140, rotation: 20 },
  })
  const before = await pictureOfTimeline()
  const [draft] = outlineStrokeDrafts(ItemsStore.getState().items[0] as ShapeItem, undefined)
  // Guards against a conversion that does nothing, which would leave the pictures equal.
  expect(outlineShapeStroke({ itemId: 'layer', draft: draft!, frame: 0, canvas })).not.toBeNull()
  expectSame(before, await pictureOfTimeline())
})

it.each([
  ['drawing', DRAWING],
  ['logo', LOGO],
  ['drawing of modern style sheets', STYLED],
])('keeps the look of a %s', async (_, drawing) => {
  const picture = new Image()
  // Fixes the size at which the browser draws, half a px for each unit of the view box. Only the
  // first match is replaced, the root element; the parser gets the text without this size.
  const sized = drawing.replace('<svg ', '<svg width="320" height="180" ')
  // Unescaped, the first # of a colour would end the data address and cut the drawing off.
  picture.src = `data:image/svg+xml,${encodeURIComponent(sized)}`
  await picture.decode()
  const before = new OffscreenCanvas(FRAME.width, FRAME.height)
  before.getContext('2d')!.drawImage(picture, 0, 0)
  // Only a place for the shapes to take; it is never rendered as an image.
  place({ type: 'image' })
  const { shapes, skipped } = parseSvgDocument(drawing, FRAME)
  // One shape can give several layers, so the lists are flattened in drawing order.
  const drafts = shapes.flatMap((shape, index) => convertShapeToLayers(shape, index, outlineStroke))
  convertToShapes({ itemId: 'layer', drafts, box: FRAME, frame: 0, canvas })
  expect(skipped).toEqual([])
  expectSame(before, await pictureOfTimeline())
})
