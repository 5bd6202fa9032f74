/*
 * Follows one family from the time its features are unknown, when any request passes, to the time
 * its file has been read and requests are held to what it contains. serveFamily redirects the
 * shared webFontService and replaces fetch, so stylesheet and file come from the test itself. The
 * order matters: the permissive answers must be asked for before registerCompositionFonts reads
 * the file.
 */
import interUrl from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import { afterEach, expect, it, vi } from 'vitest'
import { installNoticePresenter } from '@/base/notices'
import { textItem } from '../test-fonts/text-fixture'
import { checkFontRequest, fontOptionsOf, reconcileFontFeatures } from './catalogue'
import { registerCompositionFonts } from './composition-fonts'
import { fontLoadGeneration } from './load-notices'
import { webFontService } from './web-fonts'

/**
 * The fields are put back into the same object, since other modules hold a reference to it.
 */
const service = { ...webFontService }
afterEach(() => {
  Object.assign(webFontService, service)
  vi.restoreAllMocks()
})

/** Both the page's own stylesheet and the one that is read lead to the same file. */
function serveFamily(family: string): void {
  // Both stylesheets declare the same face and differ only in where the file lies.
  const face = (src: string) =>
    `@font-face { font-family: ${family}; font-weight: 100 900; src: url(${src}) }`
  // Made absolute, because a relative address cannot be resolved from within a data: stylesheet.
  const rules = face(new URL(interUrl, location.href).href)
  // The request that is added to the address ends up in a comment.
  webFontService.stylesheets = `data:text/css,${encodeURIComponent(rules)}/*`
  webFontService.filesOrigin = 'https://files.test'
  // Kept from before the spy is set; calling the global one inside the mock would call the mock
  // again without end.
  const fetchFile = globalThis.fetch.bind(globalThis)
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address) =>
    String(address).startsWith('data:')
      ? new Response(face('https://files.test/latin.woff2'))
      : fetchFile(interUrl),
  )
}

it('takes any feature of a family on trust until its file is loaded, then tells of what it lacks', async () => {
  serveFamily('Lato')
  const told: string[] = []
  installNoticePresenter(({ title }) => told.push(title))
  const asked = { fontFeatures: { frac: 1, smcp: 1 } }
  expect(checkFontRequest('Lato', { features: asked.fontFeatures })).toBeNull()
  expect(reconcileFontFeatures('Lato', asked)).toEqual(asked)
  expect(fontOptionsOf('Lato').features).toEqual(['kern', 'liga'])

  // Taken before loading, so that the growth below comes from this family's file.
  const generation = fontLoadGeneration(['Lato'])
  const title = textItem({ text: '1/2', fontFamily: 'Lato', ...asked })
  const composition = { tracks: [{ items: [title] }] }
  await registerCompositionFonts(composition)
  // The second pass must neither repeat the notice nor fetch the file again.
  await registerCompositionFonts(composition)
  expect(fontLoadGeneration(['Lato'])).toBeGreaterThan(generation)
  const message = 'Lato has no smcp feature. Its features: calt, dnom, frac, kern, numr, pnum, tnum.'
  expect(told).toEqual([message])
  expect(checkFontRequest('Lato', { features: asked.fontFeatures })?.message).toBe(message)
  expect(reconcileFontFeatures('Lato', asked)).toEqual({ fontFeatures: { frac: 1 } })
  expect(
    vi.mocked(fetch).mock.calls.filter(([address]) => String(address).startsWith('https:')),
  ).toHaveLength(1)
})
