/*
 * Exercises the steps that make a compiled page fit for a scene, from parsing and removing sounds
 * to inlining, moving and renaming files. Page tests pass a string through parseHtml, change the
 * parsed page in place and compare its serialised text. Download tests use a server on the
 * loopback address or a stream made in memory, while the bridge runs in a separate VM context
 * under fake timers.
 */
import { createHash } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { runInNewContext } from 'node:vm'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { elementsOf, htmlOf, parseHtml } from './html-page'
import { renameReferences, resourceName, withinLimit } from './hyperframes-files'
import {
  HYPERFRAMES_BRIDGE,
  localiseRemoteScripts,
  matchesIntegrity,
  moveLargeScripts,
  rootRelativeUrls,
  stripAudio,
} from './hyperframes-page'

const MIB = 1024 ** 2

describe('the page', () => {
  it('is read without taking text for tags, and stays as it was written', () => {
    // Both the comment and the script hold an img that must not be found. The real tags bring a
    // ">" inside quotes, an upper-case name, an unquoted value and an entity.
    const html = `<!-- <img src="no"> --><script>"<img src='no'>"</script><img alt='a > b' SRC=a.png><img src="b&amp;c.png"/>`
    const page = parseHtml(html)
    expect(elementsOf(page, 'img').map(({ attributes }) => attributes.get('src'))).toEqual([
      'a.png',
      'b&c.png',
    ])
    expect(htmlOf(page)).toBe(html)
  })

  it('loses its sounds alone', () => {
    const page = parseHtml('<audio id="a"><source src="a.mp3"></audio><video id="v"></video><p>text</p>')
    // The video is kept because of its type, and "gone" matches no element, which is no error. The
    // nested source leaves with its audio element.
    stripAudio(page, [
      { id: 'a', type: 'audio' },
      { id: 'v', type: 'video' },
      { id: 'gone', type: 'audio' },
    ])
    expect(htmlOf(page)).toBe('<video id="v"></video><p>text</p>')
  })

  it('moves its largest scripts and styles out until it fits', () => {
    const [small, large, style] = ['a'.repeat(MIB), 'b'.repeat(2 * MIB), 'c'.repeat(3 * MIB)]
    const page = `<!DOCTYPE html><script>${small}</script><script>${large}</script>`
    // Scripts and text make 1 + 2 + 2 = 5 MiB. Moving the 2 MiB script leaves about 3 MiB, so the
    // small script stays inline.
    const one = moveLargeScripts(parseHtml(`${page}<p>${'d'.repeat(2 * MIB)}</p>`), new Set())
    expect(one.moved.map(({ bytes }) => bytes.byteLength)).toEqual([2 * MIB])
    expect(one.html).toContain(`<script src="assets/${one.moved[0]!.name}"></script>`)
    expect(one.html.match(/<!doctype/gi)).toHaveLength(1)

    const styled = `<style media="print">${style}</style><p>${'d'.repeat(2 * MIB)}</p>`
    // This page has 1 + 2 + 3 + 2 = 8 MiB. Without both scripts 5 MiB remain, so the style
    // follows, last although it is the largest.
    const all = moveLargeScripts(parseHtml(page + styled), new Set())
    expect(all.moved.map(({ mimeType }) => mimeType)).toEqual([
      'text/javascript',
      'text/javascript',
      'text/css',
    ])
    expect(all.html).toContain(`<link rel="stylesheet" href="assets/${all.moved[2]!.name}" media="print"><p>`)
    // Plain text can't be moved into a file, so nothing brings these 5 MiB under the limit.
    expect(() => moveLargeScripts(parseHtml('e'.repeat(5 * MIB)), new Set())).toThrow('4 MB')
  })
})

it.each([
  ['url(img/a.png)', 'url(/img/a.png)'],
  ["URL( './b.svg' )", "url('/b.svg')"],
  ['url( data:image/png;base64,AA )', 'url( data:image/png;base64,AA )'],
  ['url(/c.png) url("#mask")', 'url(/c.png) url("#mask")'],
])('a moved style names %s as %s', (css, moved) => {
  expect(rootRelativeUrls(css)).toBe(moved)
})

it('gives every file a name of its own that a scene accepts', () => {
  const taken = new Set<string>()
  // The first three paths all clean up to "a_b.png", so the shared set forces the numbers. In
  // "fonts.d/bold" the dot belongs to the folder, so the number goes at the very end.
  const paths = ['a b.png', 'a+b.png', 'a_b.png', '../.env/x', 'fonts.d/bold', 'fonts.d/bold', '.js']
  expect(paths.map((path) => resourceName(path, taken))).toEqual([
    ...['a_b.png', 'a_b-2.png', 'a_b-3.png', '_/.env/x', 'fonts.d/bold', 'fonts.d/bold-2', '_.js'],
  ])
})

it('renames references without touching longer names or other addresses', () => {
  // The new name of "./a.png" is the old name of "a.png". Renaming one after the other could turn
  // "./a.png" into "a-2.png".
  const names = new Map([
    ['a.png', 'a-2.png'],
    ['./a.png', 'a.png'],
    ['extra.png', 'extra.png'],
  ])
  const page = '"./a.png" "a.png" "extra.png" "https://example.com/a.png"'
  expect(renameReferences(page, names)).toBe('"a.png" "a-2.png" "extra.png" "https://example.com/a.png"')
})

describe('remote files', () => {
  // The upper-case closing tag shows that escaping ignores case; left as it is, it would end the
  // inlined script early.
  const script = 'console.log("</SCRIPT>")'
  const digest = (algorithm: string, text: string) =>
    `${algorithm}-${createHash(algorithm).update(text).digest('base64')}`

  it('are held to the strongest digest that the page names', () => {
    const bytes = Buffer.from(script)
    const [good, bad] = [digest('sha256', script), digest('sha512', 'other')]
    expect(matchesIntegrity(bytes, good)).toBe(true)
    // The fitting sha256 value doesn't count once a sha512 value is named.
    expect(matchesIntegrity(bytes, `${good} ${bad}`)).toBe(false)
    expect(matchesIntegrity(bytes, `${bad} ${digest('sha512', script)}`)).toBe(true)
    // An algorithm that isn't recognised counts as no digest at all.
    expect(matchesIntegrity(bytes, 'md5-abc')).toBe(true)
  })

  it('come into the page when they are scripts, and end the import otherwise', async () => {
    let requests = 0
    const server = createServer((_, response) => {
      // The first request fails, the second redirects to /b.js and later ones succeed, so a single
      // import passes through both a retry and a redirect.
      const status = [503, 302][requests++] ?? 200
      response.writeHead(status, { Location: '/b.js' }).end(script)
    })
    await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
    onTestFinished(() => void server.close())
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/a.js`

    const page = parseHtml(`<script src=" ${url} " integrity="${digest('sha384', script)}" defer></script>`)
    await localiseRemoteScripts(page)
    expect(htmlOf(page)).toBe(`<script defer="">/* inlined: ${url} */\nconsole.log("<\\/SCRIPT>")\n</script>`)
    const changed = parseHtml(`<script src="${url}" integrity="${digest('sha256', 'other')}"></script>`)
    await expect(localiseRemoteScripts(changed)).rejects.toThrow(`${url} does not match its integrity hash.`)
    const picture = parseHtml('<img src="HTTPS://example.com/a.png">')
    await expect(localiseRemoteScripts(picture)).rejects.toThrow('needs HTTPS://example.com/a.png, which')
  })

  it('are read no further than a scene has room for', async () => {
    const megabyte = new Uint8Array(MIB)
    let sent = 0
    // Each pull yields one MiB and the stream never closes, so only the limit can end the read.
    // The bound of 140 leaves some slack above 128 for buffered chunks.
    const endless = new ReadableStream<Uint8Array>({
      pull(stream) {
        sent++
        stream.enqueue(megabyte)
      },
    })
    await expect(withinLimit(new Response(endless)).arrayBuffer()).rejects.toThrow('larger than 128 MB')
    expect(sent).toBeLessThan(140)
  })
})

it('the bridge draws a frame once the runtime is ready, and tells why it never will be', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const steps: unknown[] = []
  const page: Record<string, unknown> = {}
  // A new VM context has no timers of its own. The setTimeout handed over is the fake one, because
  // the timers were replaced first.
  runInNewContext(HYPERFRAMES_BRIDGE, { window: page, setTimeout })
  expect(page).not.toHaveProperty('renderGraphicFrame')
  page.__hf = {
    duration: 2,
    seek: (time: number) => steps.push(time),
    colorGrading: { waitForActiveLuts: async () => steps.push('graded') },
  }
  page.__hfWaitForSeekCompletion = async () => steps.push('sought')
  // The runtime appeared after the first look, so the bridge finds it only when its 50 ms timer
  // fires.
  vi.advanceTimersByTime(50)
  await (page.renderGraphicFrame as (frame: object) => Promise<void>)({ time: 1.5 })
  expect(steps).toEqual([1.5, 'sought', 'graded'])

  const failed: Record<string, unknown> = { __hfStartupError: 'No WebGL' }
  runInNewContext(HYPERFRAMES_BRIDGE, { window: failed, setTimeout })
  await expect((failed.renderGraphicFrame as () => Promise<void>)()).rejects.toThrow('No WebGL')
})
