/*
 * Checks the static font tables against each other, then the pure functions that read them: weight
 * choice, feature and axis checks, fallback families, stylesheet addresses and stylesheet parsing.
 * Nothing is fetched or drawn; expectations are literal values for real families, so a change to a
 * family's table entry can fail a case here without any change in logic.
 */
import { expect, it } from 'vitest'
import {
  checkFontRequest,
  fontCatalogue,
  fontEntryOf,
  fontOptionsOf,
  reconcileFontFeatures,
} from './catalogue'
import { nearestWeight } from './face-sources'
import { fontFallbackFamilies } from './fallbacks'
import { FONT_FAMILIES } from './font-families'
import { readFontStylesheet, webFontStylesheetUrl } from './web-fonts'

it('knows families that agree with themselves, and offers those whose files can be had', () => {
  const entries = FONT_FAMILIES.map(([family]) => fontEntryOf(family))
  expect(new Set(entries.map((entry) => entry.value)).size).toBe(entries.length)
  for (const { value, label, family, weights, styles, source } of entries) {
    expect([label, family]).toEqual([value, value])
    // Strictly ascending without duplicates: the axis check below takes the first weight as the
    // lightest, and nearestWeight settles ties by list order.
    expect(weights).toEqual([...new Set(weights)].sort((a, b) => a - b))
    for (const { weight, style = 'normal' } of source?.faces ?? []) {
      expect(weights).toContain(weight)
      expect(styles ?? ['normal']).toContain(style)
    }
    const weightAxis = fontOptionsOf(value).axes.find(({ tag }) => tag === 'wght')
    if (weightAxis) expect(weightAxis.min).toBeLessThanOrEqual(weights[0]!)
  }
  // An entry with an empty list of faces passes the loop above unchecked and is left out of the
  // catalogue, though fontEntryOf still finds it.
  expect(entries.filter((entry) => !fontCatalogue.includes(entry)).map(({ value }) => value)).toEqual([
    'Feroniapi',
  ])
})

it('takes the nearest weight that a family has', () => {
  // 1000 lies beyond the heaviest weight and ends at 900. Between equally near weights the first
  // listed stays, which is the lighter one.
  expect([500, 200, 1000].map((weight) => nearestWeight(fontEntryOf('Lato'), weight))).toEqual([
    400, 100, 900,
  ])
})

it('refuses features and axes that a family lacks, and keeps the others', () => {
  expect(checkFontRequest('Instrument Sans', { features: { kern: 0 }, axes: { wdth: 75 } })).toBeNull()
  // Both tags are lacking, but features are checked before axes, so only smcp is reported.
  expect(checkFontRequest('Instrument Sans', { features: { smcp: 1 }, axes: { slnt: 1 } })).toMatchObject({
    field: 'features',
    message: 'Instrument Sans has no smcp feature. Its features: kern, liga, pnum, tnum.',
  })
  expect(checkFontRequest('Instrument Sans', { axes: { wdth: 74 } })?.message).toBe(
    "Instrument Sans's wdth axis runs from 75 to 100.",
  )
  // smcp and slnt are dropped as not offered, while wdth is offered and 20 is raised to the axis
  // minimum of 75.
  const style = { fontFeatures: { smcp: 1, tnum: 1 }, fontAxes: { wdth: 20, slnt: 3 } }
  expect(reconcileFontFeatures('Instrument Sans', style)).toEqual({
    fontFeatures: { tnum: 1 },
    fontAxes: { wdth: 75 },
  })
  expect(reconcileFontFeatures('Unheard Of', style)).toEqual({})
})

it('names families for the letters that another one lacks', () => {
  expect(fontFallbackFamilies('Inter', 'Latin, Ελληνικά, Кириллица')).toEqual([])
  expect(fontFallbackFamilies('Inter', 'مرحبا 👍')).toEqual(['Noto Sans Arabic', 'Noto Color Emoji'])
  expect(fontFallbackFamilies('Cairo', 'مرحبا')).toEqual([])
  // The third argument is the surrounding text: its kana turn the same Han letters Japanese.
  expect(fontFallbackFamilies('Inter', '漢字', '漢字 かな')).toEqual(['Noto Sans JP'])
  expect(fontFallbackFamilies('Inter', '漢字')).toEqual(['Noto Sans SC'])
  expect(fontFallbackFamilies('Inter', '漢字', '漢字', 'ja')).toEqual(['Noto Sans JP'])
  // Hangul in the surrounding text outweighs the language given.
  expect(fontFallbackFamilies('Inter', '漢字', '漢字 한자', 'ja')).toEqual(['Noto Sans KR'])
})

it.each([
  ['Instrument Serif', 'normal', [], 'Instrument+Serif:wght@400'],
  ['STIX Two Text', 'italic', [], 'STIX+Two+Text:ital,wght@1,400..700'],
  ['Poppins', 'italic', [], 'Poppins:wght@100;200;300;400;500;600;700;800;900'],
  ['Geologica', 'normal', ['slnt', 'CRSV'], 'Geologica:slnt,wght,CRSV@-12..0,100..900,0..1'],
] as const)('asks for the faces of %s', (family, style, axes, request) => {
  const url = webFontStylesheetUrl(fontEntryOf(family), style, axes)
  expect(url).toMatch(new RegExp(`\\?family=${request.replaceAll(/[+.]/g, '\\$&')}&display=swap$`))
})

it('reads only faces of the font host from a foreign stylesheet', () => {
  const face = (src: string) =>
    `@font-face { font-family: 'X'; font-style: italic; font-weight: 100 900; src: url(${src}) format('woff2'); unicode-range: U+0-FF, U+131; }`
  // Only the first address has both the scheme and the host asked for; the last one breaks out of
  // the url() syntax.
  const css = ['https://files.test/a.woff2', 'http://files.test/b.woff2', 'https://evil.test/c.woff2', '"x")']
  expect(readFontStylesheet(css.map(face).join('\n'), 'https://files.test')).toEqual([
    {
      key: 'https://files.test/a.woff2',
      src: 'https://files.test/a.woff2',
      weight: '100 900',
      style: 'italic',
      unicodeRange: 'U+0-FF, U+131',
    },
  ])
})
