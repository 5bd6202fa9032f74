/*
 * Prepares a compiled page for a scene that has no network and a limited page size. The functions
 * that take an HtmlPage change it in place, and moveLargeScripts finally returns its text along
 * with the files taken out of it. Remote scripts have to be inlined before that step, since their
 * text counts towards the size and may itself need moving. Problems with the composition surface
 * as CliError, which ends the import.
 */
import { createHash } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { SceneAsset } from '@/storage/workspace/scene-revisions'
import { CliError } from './cli-error'
import {
  elementsOf,
  elementWithId,
  type HtmlPage,
  htmlOf,
  openingTag,
  replaceElement,
  setAttributes,
} from './html-page'
import type { CompiledSound } from './hyperframes'
import { resourceName, withinLimit } from './hyperframes-files'

const MAX_HTML_BYTES = 4 * 1024 ** 2
/** Leaves room for what the scene's page adds. */
const MOVE_ABOVE_BYTES = MAX_HTML_BYTES - 64 * 1024

const DOWNLOAD_ATTEMPTS = 3
/**
 * Covers one whole attempt, with its redirects and the reading of the body.
 */
const DOWNLOAD_TIMEOUT_MS = 30_000
const RETRY_DELAY_MS = 1000
/**
 * Five redirects allow up to six requests in one attempt.
 */
const MAX_REDIRECTS = 5

const REMOTE = /^\s*https?:\/\//i
/**
 * Other algorithms, such as md5, give no token and so have no say in the check.
 */
const INTEGRITY_TOKEN = /(?:^|\s)(sha256|sha384|sha512)-([A-Za-z\d+/=_-]+)/gi
const CSS_ADDRESS = /url\(\s*(?:(["'])([^"'\n]*)\1|([^\s"'()]+))\s*\)/gi
/**
 * Addresses with a scheme, from the root, of a fragment, or empty mean the same wherever the style
 * is stored.
 */
const STAYS_IN_CSS = /^(?:[a-z][a-z\d+.-]*:|[/#]|$)/i

/** Draws the frame of a time through the runtime that the page brings. */
export const HYPERFRAMES_BRIDGE = `(() => {
  const failure = window.__hfStartupError
  if (typeof failure === 'string') {
    window.renderGraphicFrame = async () => {
      throw new Error(failure)
    }
    return
  }
  const connect = () => {
    const runtime = window.__hf
    if (typeof runtime?.seek !== 'function' || !(runtime.duration > 0)) {
      setTimeout(connect, 50)
      return
    }
    window.renderGraphicFrame = async ({ time }) => {
      runtime.seek(time)
      await window.__hfWaitForSeekCompletion?.()
      await runtime.colorGrading?.waitForActiveLuts?.()
    }
  }
  connect()
})()
`

/** A scene is silent: its sounds become clips of the timeline. */
export function stripAudio(page: HtmlPage, audios: readonly Pick<CompiledSound, 'id' | 'type'>[]): void {
  for (const { id, type } of audios) {
    const element = type === 'audio' ? elementWithId(page, id) : undefined
    if (element) replaceElement(page, element)
  }
}

/** A scene loads nothing from the network: scripts come into the page, other remote files end the import. */
export async function localiseRemoteScripts(page: HtmlPage): Promise<void> {
  for (const script of elementsOf(page, 'script')) {
    const src = script.attributes.get('src')
    if (src === undefined || !REMOTE.test(src)) continue
    const url = src.trim()
    const bytes = await download(url)
    // The digest is taken over the bytes as received, before decoding and escaping change them.
    if (!matchesIntegrity(bytes, script.attributes.get('integrity') ?? '')) {
      throw new CliError('invalid_input', `${url} does not match its integrity hash.`)
    }
    // Undefined removes an attribute. A src left in place would make the browser ignore the inline
    // text.
    setAttributes(script, { src: undefined, integrity: undefined })
    // A "</script" within a string would close the element. Written as "<\/script" it keeps its
    // value in an ordinary string literal.
    const text = new TextDecoder().decode(bytes).replace(/<(?=\/script)/gi, '<\\')
    script.text = `/* inlined: ${url.replaceAll('*/', '*%2F')} */\n${text}\n`
  }
  const media = elementsOf(page, 'img', 'video', 'audio', 'source')
  const remote = media.map(({ attributes }) => attributes.get('src') ?? '').find((src) => REMOTE.test(src))
  if (remote === undefined) return
  throw new CliError(
    'invalid_input',
    `The composition needs ${remote}, which HyperFrames could not download. The scene cannot load it from the network, so the import stops; retry, or save the file in the project and refer to it by path.`,
  )
}

async function download(url: string): Promise<Uint8Array> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await readRemoteFile(url)
    } catch (error) {
      if (attempt === DOWNLOAD_ATTEMPTS) {
        const { message, cause } = error as Error
        // When the network fails, fetch throws a general message and keeps the real reason in its
        // cause.
        const reason = (cause as Error | undefined)?.message || message
        throw new CliError(
          'invalid_input',
          `The composition needs ${url}, which could not be downloaded after ${attempt} attempts (${reason}). The scene cannot load it from the network, so the import stops; retry, or save the file in the project and refer to it by path.`,
        )
      }
      // The wait grows from 1 to 2 seconds; the third failure throws before reaching it.
      await wait(RETRY_DELAY_MS * attempt)
    }
  }
}

async function readRemoteFile(link: string): Promise<Uint8Array> {
  const signal = AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS)
  let url = link
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    // Redirects are followed by hand so that this loop can count them.
    const response = await fetch(url, { signal, redirect: 'manual' })
    if (response.ok) return new Uint8Array(await withinLimit(response).arrayBuffer())
    // Successful answers have returned already, so this takes the target of a redirect; without
    // one the status becomes the error.
    const next = response.status < 400 && response.headers.get('location')
    if (!next) throw new Error(`HTTP ${response.status}`)
    await response.body?.cancel()
    // The target may be relative, as "/b.js" is, and is resolved against the address that sent it,
    // not the first link.
    url = new URL(next, url).href
  }
  throw new Error('too many redirects')
}

/** As browsers judge it: only the strongest algorithm counts, and any of its values will do. */
export function matchesIntegrity(bytes: Uint8Array, integrity: string): boolean {
  const tokens = Array.from(integrity.matchAll(INTEGRITY_TOKEN), ([, algorithm = '', value]) => ({
    algorithm: algorithm.toLowerCase(),
    value,
  }))
  const strongest = ['sha512', 'sha384', 'sha256'].find((name) =>
    tokens.some(({ algorithm }) => algorithm === name),
  )
  // A missing attribute arrives as an empty string and also ends here, accepted without a check.
  if (!strongest) return true
  const digest = createHash(strongest).update(bytes).digest('base64')
  return tokens.some(({ algorithm, value }) => algorithm === strongest && value === digest)
}

/** The page's text, its largest scripts and then styles moved into files until the rest fits a scene. */
export function moveLargeScripts(page: HtmlPage, taken: Set<string>): { html: string; moved: SceneAsset[] } {
  const moved: SceneAsset[] = []
  let html = pageText(page)
  const move = (kind: 'script' | 'style', extension: string, mimeType: string, text: string) => {
    const bytes = Buffer.from(text)
    // The name follows from the content, so the same text gets the same digest; resourceName keeps
    // two equal scripts apart through the shared set.
    const digest = createHash('sha256').update(bytes).digest('hex').slice(0, 12)
    const name = resourceName(`_inline/${kind}-${digest}.${extension}`, taken)
    moved.push({ name, mimeType, bytes })
    return `assets/${name}`
  }

  // Scripts of other types, such as JSON, are data that the page may read from the element, so
  // they stay inline.
  const scripts = elementsOf(page, 'script').filter(({ attributes, text }) => {
    const type = attributes.get('type') ?? ''
    return text !== '' && !attributes.has('src') && (type === '' || /javascript|module/i.test(type))
  })
  for (const script of scripts.sort(byLength)) {
    // Compares UTF-8 bytes with 4,128,768 (4 MiB less 64 KiB). The text is built anew after each
    // move, so moving stops as soon as the page fits.
    if (Buffer.byteLength(html) <= MOVE_ABOVE_BYTES) break
    setAttributes(script, { src: move('script', 'js', 'text/javascript', script.text) })
    script.text = ''
    html = pageText(page)
  }
  const styles = elementsOf(page, 'style').filter(({ text }) => text !== '')
  for (const style of styles.sort(byLength)) {
    if (Buffer.byteLength(html) <= MOVE_ABOVE_BYTES) break
    // Relative addresses in a style file resolve against that file's folder, so they are rewritten
    // before the text is hashed and stored.
    const href = move('style', 'css', 'text/css', rootRelativeUrls(style.text))
    const link = new Map([
      ['rel', 'stylesheet'],
      ['href', href],
    ])
    const media = style.attributes.get('media')
    // Without its media, a style meant for print would apply on screen too.
    if (media) link.set('media', media)
    replaceElement(page, style, openingTag('link', link))
    html = pageText(page)
  }
  // The full limit decides here: a page that stays within the reserved 64 KiB after all moves is
  // still accepted.
  if (Buffer.byteLength(html) <= MAX_HTML_BYTES) return { html, moved }
  throw new CliError(
    'invalid_input',
    'The composition page is larger than a code layer holds (4 MB) even with its scripts and styles as files.',
  )
}

/** A style in a file of its own still names its files as the page did. */
export function rootRelativeUrls(css: string): string {
  // Either the quoted or the bare group matches. For "URL( './b.svg' )" the target is "./b.svg",
  // which loses its "./" and comes back as "url('/b.svg')".
  return css.replace(CSS_ADDRESS, (address, quote = '', quoted?: string, bare = '') => {
    const target = quoted ?? bare
    return STAYS_IN_CSS.test(target) ? address : `url(${quote}/${target.replace(/^\.\//, '')}${quote})`
  })
}

function pageText(page: HtmlPage): string {
  // The old doctype is cut off first, so the page has exactly one whether or not it brought its
  // own.
  return `<!doctype html>${htmlOf(page).replace(/^\s*<!doctype[^>]*>/i, '')}`
}

function byLength(one: { text: string }, other: { text: string }): number {
  return other.text.length - one.text.length
}
