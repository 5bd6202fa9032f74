/*
 * Loads fonts in a real browser and judges them by the width of laid-out text, the notices shown
 * and the load generation. The first two tests break the font service in different ways, by
 * refusal and by silence; the others let it work. Loaded faces stay in document.fonts from one
 * test to the next, while the service's settings are restored.
 */
import interUrl from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import { afterEach, expect, it, vi } from 'vitest'
import { installNoticePresenter, type Notice } from '@/base/notices'
import type { Composition } from '@/document/records'
import { layoutText, sharedTextMeasurer } from '../layout/text-layout'
import { textItem } from '../test-fonts/text-fixture'
import { registerCompositionFonts } from './composition-fonts'
import { toSfntBytes } from './font-file'
import { fontLoadGeneration, subscribeFontFamiliesLoaded } from './load-notices'
import { loadFonts, waitForTextFaces } from './loading'
import { webFontService } from './web-fonts'

const service = { ...webFontService }
afterEach(() => void Object.assign(webFontService, service))

/**
 * Measures the first line only, so a sample has to fit on one line.
 */
const widthOf = (text: string, fields = {}) =>
  layoutText(textItem({ text, ...fields }), 2000, 100, sharedTextMeasurer()!).lines[0]!.width

it('goes on at once with the shipped font where the font service is out of reach, and says so', async () => {
  // Nothing is expected to listen there, so the request fails quickly instead of timing out.
  webFontService.stylesheets = 'https://127.0.0.1:9/css2'
  const told: Notice[] = []
  installNoticePresenter((notice) => told.push(notice))
  // Roboto is asked for twice at once and again afterwards, yet only one notice may name it.
  await Promise.all([loadFonts(['Inter', 'Roboto']), loadFonts(['Roboto'])])
  await loadFonts(['Roboto', 'Feroniapi'])
  // The system may have the letters that only a fallback would bring.
  await waitForTextFaces({ text: 'مرحبا' })
  // The Arabic text above also needs a fallback family, but its failure is not told.
  expect(told.map((notice) => notice.title)).toEqual([
    'Roboto could not be loaded. Inter is shown instead.',
    'Feroniapi could not be loaded. Inter is shown instead.',
  ])
  expect(document.querySelector('[data-font="Roboto"]')).toBeNull()
  // Equal widths show that the other font is really drawn, not just announced.
  expect(widthOf('same width', { fontFamily: 'Roboto' })).toBe(widthOf('same width'))
})

it('waits but once for a font service that does not answer', async () => {
  // The stylesheet never enters the page, so it neither loads nor fails, as with a silent service.
  const append = vi.spyOn(document.head, 'append').mockImplementation(() => {})
  const timeOf = async (family: string) => {
    const startedAt = performance.now()
    await loadFonts([family])
    return performance.now() - startedAt
  }
  const firstWait = await timeOf('Lato')
  // Compared with the first wait, so the test needs no knowledge of the timeout. A different
  // family shows that the silence is remembered for the service as a whole.
  expect(await timeOf('Oswald')).toBeLessThan(firstWait / 2)
  // Without this, later tests could not add their stylesheets.
  append.mockRestore()
})

it('gives canvases the features and axes of a font', async () => {
  await loadFonts(['Inter', 'Instrument Sans'], [400])
  const tabular = { fontFeatures: { tnum: 1 } }
  // By default a 1 is narrower than a 0; without that, the equal widths further down would prove
  // nothing.
  expect(widthOf('111')).toBeLessThan(widthOf('000') - 1)
  const heard: (ReadonlySet<string> | undefined)[] = []
  const stop = subscribeFontFamiliesLoaded((families) => heard.push(families), ['Inter'])
  // Lower case here and "Inter" below must count the same loads, as names are normalized.
  const generation = fontLoadGeneration(['inter'])
  // Getting the face with tnum must count as a load, or widths cached under the old generation
  // would stay in use.
  await waitForTextFaces({ text: '0123456789', ...tabular })
  stop()
  expect(heard.length).toBeGreaterThan(0)
  expect(fontLoadGeneration(['Inter'])).toBeGreaterThan(generation)
  expect(widthOf('111', tabular)).toBeCloseTo(widthOf('000', tabular), 3)

  const narrow = { fontFamily: 'Instrument Sans', fontAxes: { wdth: 75 } }
  await waitForTextFaces({ text: 'narrow', ...narrow })
  // A width of 75 has to save at least five percent, more than rounding could explain.
  expect(widthOf('narrow', narrow)).toBeLessThan(0.95 * widthOf('narrow', { fontFamily: 'Instrument Sans' }))
})

it('prepares the text of nested compositions, and never fails a render', async () => {
  const inner = textItem({ text: '42', fontFamily: 'Instrument Sans', fontFeatures: { tnum: 1 } })
  // The outer track holds no text with features, so they are found only by following compositionId
  // into compositionById.
  const track = { items: [{ ...textItem({}), type: 'composition', compositionId: 'inner' }] }
  const composition = {
    tracks: [track],
    compositionById: new Map([['inner', { id: 'inner', tracks: [{ items: [inner] }], fps: 30 }]]),
  } as unknown as { tracks: []; compositionById: Map<string, Composition> }
  await registerCompositionFonts(composition)
  // A face with set features is registered under the family's name and a further word; the plain
  // family does not match.
  expect([...document.fonts].some(({ family }) => /Instrument Sans \w+/.test(family))).toBe(true)
  // A null track makes the walk fail, and the answer is an empty list instead of a rejection.
  await expect(registerCompositionFonts({ tracks: [null] as never })).resolves.toEqual([])
})

it('rebuilds a packed font that the browser draws like the packed one', async () => {
  const packed = new Uint8Array(await (await fetch(interUrl)).arrayBuffer())
  const widths = await Promise.all(
    [packed, await toSfntBytes(packed)].map(async (bytes, at) => {
      // Each form gets its own family name, so that neither can be drawn in place of the other.
      document.fonts.add(await new FontFace(`Rebuilt ${at}`, bytes).load())
      return widthOf('Hamburgefonts', { fontFamily: `Rebuilt ${at}` })
    }),
  )
  // Exactly equal, not just close: rebuilding must not change any advance that the sample uses.
  expect(widths[1]).toBe(widths[0])
})
