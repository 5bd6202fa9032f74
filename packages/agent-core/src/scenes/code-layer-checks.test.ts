/*
 * Feeds small pieces of HTML, CSS and script to the code-layer checks and compares the codes of
 * the findings, in order, or parts of their messages. Single layers go through `check` or
 * `codesOf`, which fill in what a case leaves out, so a row holds just the text that matters.
 * Scenes with files of their own go through `checkGraphicScene`, where names must really resolve.
 * An empty list of codes means that no rule objected, so such a row also guards against findings
 * from other rules.
 */
import { describe, expect, it } from 'vitest'
import {
  type CodeLayerContext,
  checkCodeLayer,
  checkGraphicScene,
  declaredFontFamilies,
} from './code-layer-checks'

/**
 * Claims to carry each file asked for, so that `missing_local_asset` cannot turn up in tests about
 * other rules.
 */
const everything: CodeLayerContext = { resolves: () => true }

function check(source: { html?: string; css?: string; javascript?: string }, context = everything) {
  return checkCodeLayer({ html: '', ...source }, context)
}

function codesOf(source: Parameters<typeof check>[0], context?: CodeLayerContext) {
  return check(source, context).map(({ code }) => code)
}

describe('scripts', () => {
  it.each<[string, string[]]>([
    ['const year = new Date(2020, 1)', []],
    ['Date.now (); new Date(); Date.now()', ['non_deterministic_code']],
    ['// Date.now()\n/* new Date() */ const link = "https://a.b" // Date.now()', []],
    ['fetch("https://a.b/c")', ['render_time_fetch']],
    ['request.open("GET", `//a.b`); prefetch("//a.b")', ['render_time_fetch']],
    ['fetch("data.json"); fetch(address)', []],
  ])('%j', (javascript, codes) => {
    // The same script is judged three ways: as the layer's own script, as a script element, and as
    // JSON data, which is not code and yields nothing. `hyperframes` in the first run shows that
    // addresses called from scripts are reported even there.
    expect(codesOf({ javascript }, { ...everything, hyperframes: true })).toEqual(codes)
    expect(codesOf({ html: `<script>${javascript}</script>` })).toEqual(codes)
    expect(codesOf({ html: `<script type="application/json">${javascript}</script>` })).toEqual([])
  })

  it('names the first three addresses and counts the others', () => {
    const html = [1, 2, 3, 4, 5].map((index) => `<img src="https://a.b/${index}">`).join('')
    const [finding] = check({ html })
    expect(finding?.message).toContain('loads https://a.b/1, https://a.b/2, https://a.b/3 and 2 more from')
    expect(codesOf({ html }, { ...everything, hyperframes: true })).toEqual([])
  })
})

describe('tweens', () => {
  const centred = '.a { transform: translate(-50%, -50%) scale(0.8) }'

  it('may not replace a CSS transform', () => {
    const [finding] = check({ css: centred, javascript: 'tl.to(".a", { x: 10, opacity: 1 })' })
    expect(finding).toMatchObject({ code: 'gsap_css_transform_conflict', severity: 'fail' })
    expect(finding?.message).toContain('animates x: GSAP')
    expect(finding?.message).toContain("tl.fromTo('.a', { xPercent: -50, yPercent: -50, scale: 0.8 }, {")
  })

  it.each<[string, string, string[]]>([
    [centred, 'tl.fromTo(".a", { x: 10 }, { x: 0 })', []],
    ['.a { transform: rotate(4deg) }', 'tl.to(".a", { x: 10 })', []],
    ['.a { transform-origin: translate }', 'tl.to(".a", { x: 10 })', []],
    ['.a { transform: translate3d(0, 0, 0) }', 'tl.to(".a", { x: 10 })', ['gsap_css_transform_conflict']],
  ])('with %s and %s', (css, javascript, codes) => {
    expect(codesOf({ css, javascript })).toEqual(codes)
  })

  it('tells where two of them overlap', () => {
    // The first tween runs from 0 to 1 s and the second from 0.5 to 1.5 s, so they share 0.50 to
    // 1.00.
    const [finding] = check({
      javascript: 'tl.to(".a", { x: 1, duration: 1 }, 0).to(".a", { x: 2, duration: 1 }, 0.5)',
    })
    expect(finding?.message).toContain('two tweens on “.a” both animate x between 0.50 and 1.00 s')
  })

  // GSAP's default duration is 0.5 s: `<0.25` starts the second tween at 0.25 and `>-0.1` at 0.4,
  // both before the first ends. A start or length that the text does not settle, such as the label
  // `end` or the variable `long`, must give no finding rather than a guess. Values inside a
  // callback belong to another call, so neither its `x` nor its `duration` counts for the outer
  // tween.
  it.each<[string, boolean]>([
    ['tl.to(".a", { x: 1 }).to(".a", { x: 2 }, "<0.25")', true],
    ['tl.to(".a", { x: 1 }); tl.to(".a", { x: 2 }, ">-0.1")', true],
    ['tl.to(".a", { x: 1 },); tl.to(".a", { x: 2 },)', false],
    ['tl.to(".a", { x: 1, duration: 1 }, 0); tl.to(".a", { x: 2, overwrite: "auto" }, 0.5)', false],
    ['tl.to(".a", { x: 1 }, 5).to(".a", { x: 2 }, "end").to(".a", { x: 3 }, 0)', false],
    ['tl.to(".a", { x: 1 }, 0); other.to(".a", { x: 2 }, 0)', false],
    ['tl.to(".a", { x: 1, duration: long }); tl.to(".a", { x: 2 }); tl.to(".a", { x: 3 }, "+=1")', false],
    ['tl.to(".a", { x: 1 }, 0); tl.to(".a", { y: 2, onStart: () => go({ x: 1 }) }, 0)', false],
    [
      'tl.to(".a", { x: 1, onStart: () => gsap.to(".b", { duration: 9 }) }, 0); tl.to(".a", { x: 2 }, 1)',
      false,
    ],
  ])('%s overlaps: %s', (javascript, overlaps) => {
    expect(codesOf({ javascript })).toEqual(overlaps ? ['overlapping_gsap_tweens'] : [])
  })

  it('are compared however many there are', () => {
    // Each tween ends at the second where the next begins, and touching is not overlapping. The
    // one added at 149.5 cuts into the last, which runs from 149 to 150.
    const moves = Array.from({ length: 150 }, (_, at) => `tl.to(".a", { x: ${at}, duration: 1 }, ${at})`)
    expect(codesOf({ javascript: moves.join(';') })).toEqual([])
    moves.push('tl.to(".a", { x: 0, duration: 1 }, 149.5)')
    expect(codesOf({ javascript: moves.join(';') })).toEqual(['overlapping_gsap_tweens'])
  })

  it('should not lay the page out again', () => {
    const [finding, ...others] = check({
      javascript: 'gsap.to(".a", { left: 4, width: 5 }); gsap.set(".a", { left: 4 })',
    })
    expect(others).toEqual([])
    expect(finding?.message).toContain(
      'animates left, width, which re-lays the page out and snaps to whole pixels each frame, so slow motion and ease-out tails stutter: animate x for left; scaleX (transformOrigin at the edge it grows from) for width instead',
    )
  })
})

describe('fonts', () => {
  it.each<[string, string[]]>([
    ['p { font-family: "Open Sans", serif }', ['font_family_without_font_face']],
    ['@font-face { font-family: open sans; src: url(a) } p { font-family: "Open Sans" !important }', []],
    ['p { font-family: system-ui } b { font-family: var(--face) } i { --my-font-family: X }', []],
  ])('%s', (css, codes) => {
    expect(codesOf({ css })).toEqual(codes)
  })

  it('are read from inline styles, and shown how to be declared', () => {
    // The quotes are entities here, so the style has to be decoded before a family can be read
    // from it.
    const html = '<p style="font-family: &quot;Open Sans&quot;, serif">'
    expect(check({ html })[0]?.message).toContain("font-family: 'Open Sans'; src: url('OpenSans.woff2')")
    expect(codesOf({ html }, { ...everything, fontFamilies: ['OPEN SANS'] })).toEqual([])
    expect(declaredFontFamilies("@font-face{font-family:'A'} @FONT-FACE {font-family: B}")).toEqual([
      'A',
      'B',
    ])
  })
})

describe('files of a scene', () => {
  const scene = { html: '', assets: [{ name: 'my logo.png', assetId: 'm1' }], fonts: ['inter'] }

  // The three spellings in the first row lead to one asset once the query, the leading `./` or `/`
  // and the percent-encoding are gone; the last finds it under `assets/`.
  it.each<[string, string[]]>([
    ['<img src="my logo.png"><img src="./my logo.png?v=2"><img src="/assets/my%20logo.png">', []],
    [`<p style="background: url(data:image/png,a)"><image href="#a"><img src="\${name}">`, []],
    ['<style>@font-face { font-family: Inter; src: url("inter.woff2") }</style>', []],
    ['<!-- <img src="gone.png"> --><img src="gone.png">', ['missing_local_asset']],
    ['<style>p { background: url(gone.png) }</style>', ['missing_local_asset']],
  ])('%s', (html, codes) => {
    expect(checkGraphicScene({ ...scene, html }, []).map(({ code }) => code)).toEqual(codes)
  })

  it('point at media of the project', () => {
    // An empty set is not the same as none: it says that the project holds no media, so `m1` is
    // reported.
    expect(checkGraphicScene(scene, [], new Set(['m1']))).toEqual([])
    expect(checkGraphicScene(scene, [], new Set())[0]?.message).toContain(
      'its asset “my logo.png” (media m1) points at media no longer in the project',
    )
  })
})

it.each<[string, string[]]>([
  ['<video muted>', []],
  ['<video>', ['video_missing_muted']],
  ['<video data-has-audio="true">', ['video_audio_dropped']],
  ['<video muted data-has-audio="true">', ['video_muted_with_declared_audio']],
  ['<audio data-start="1">', ['audio_in_code_layer']],
  ['<video id="v" muted><video id="v" muted><VIDEO ID=v muted>', ['duplicate_media_id']],
])('judges the sound of %s', (html, codes) => {
  expect(codesOf({ html })).toEqual(codes)
  // `data-start` excuses an audio element only on a HyperFrames page; the table above expects a
  // finding for the same tag.
  expect(codesOf({ html: '<audio data-start="1">' }, { ...everything, hyperframes: true })).toEqual([])
})

// One quadratic scan alone would outlast the time limit of a test.
it('reads hostile text in one pass', () => {
  const units = ['<a', '<!--', '<script>', '<img src="', '/*', '.a{', '@font-face{', 'url(', 'aaaa', '    ']
  const calls = ['tl.to("a",{', 'tl.to("a",{x:1},0);', 'tl.fromTo("a",{x:{y:[', 'fetch("', 'new ']
  for (const unit of [...units, ...calls]) {
    const text = unit.repeat(200_000 / unit.length)
    // No file resolves, so the path for missing files runs too. The result is not compared: the
    // test fails by running out of time or by an exception.
    check({ html: text, css: text, javascript: text }, { resolves: () => false })
  }
})
