import asciiFaceUrl from '@fontsource-variable/geist-mono/files/geist-mono-latin-wght-normal.woff2?url'
import { createLogger } from '@/base/logger'
import { currentFontSet, notifyFontFamiliesLoaded } from './load-notices'

export const ASCII_FONT_FAMILY = 'Quobrix ASCII Mono'

const logger = createLogger('Fonts')
let loading: Promise<void> | null = null
let state: 'idle' | 'loaded' | 'failed' = 'idle'

/** Loads the face of the ASCII effect, once a page or worker; never rejects. */
export function ensureAsciiMonospaceFontLoaded(): Promise<void> {
  if (isAsciiMonospaceFontReady()) return Promise.resolve()
  loading ??= loadAsciiFace()
  return loading
}

/** Nothing is left to wait for, also after a failure. */
export function isAsciiMonospaceFontReady(): boolean {
  return state !== 'idle' || typeof FontFace === 'undefined' || !currentFontSet()
}

async function loadAsciiFace(): Promise<void> {
  try {
    const face = new FontFace(ASCII_FONT_FAMILY, `url("${asciiFaceUrl}")`, { weight: '100 900' })
    currentFontSet()?.add(await face.load())
    state = 'loaded'
  } catch (error) {
    state = 'failed'
    logger.warn('ASCII monospace font failed to load; using fallback', error)
  }
  notifyFontFamiliesLoaded([ASCII_FONT_FAMILY])
}
