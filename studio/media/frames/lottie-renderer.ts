import { DotLottie, type VectorSlotValue } from '@lottiefiles/dotlottie-web'
import playerUrl from '@lottiefiles/dotlottie-web/dotlottie-player.wasm?url'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { readBoundedArchive } from '@/assets/archive'
import { type JsonLimits, parseBoundedJson } from '@/assets/bounded-reading'
import { context2D, IN_MEMORY } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import { type Fields, isNumber } from '@/document/values/stored-fields'
import { inlineDotLottieImages, orderDotLottieAnimations, readLottieInfo } from '@/storage/intake/lottie-info'
import { MAX_LOTTIE_BYTES } from '@/storage/intake/lottie-reader'
import { boundLottie } from './lottie-bounds'

type LottieSlots = Readonly<Record<string, number | readonly number[]>>

export interface LottieRendererOptions {
  canvas: HTMLCanvasElement | OffscreenCanvas
  /** The address of a file, or the text of an animation. */
  src?: string
  data?: string
  /** The canvas follows its size on the page. */
  autoResize?: boolean
  themeData?: string
  slots?: LottieSlots
}

/** Draws single frames of an animation, and nothing by itself. */
export interface LottieRenderer {
  /** Never fails; `isLoaded` tells whether there is something to draw. */
  readonly ready: Promise<void>
  readonly isLoaded: boolean
  /** Over a frame that it could not draw; a new player may draw the others. */
  readonly hasStopped: boolean
  readonly totalFrames: number
  readonly canvas: HTMLCanvasElement | OffscreenCanvas
  applySlots(slots: LottieSlots): void
  /** Frames may be broken. */
  renderFrame(frame: number): void
  destroy(): void
}

/** Pictures inside an archive come into the text as base64. */
const JSON_LIMITS: JsonLimits = { maxLength: 4 * MAX_LOTTIE_BYTES, maxDepth: 250, maxValues: 5_000_000 }
const THEME_PATH = /(?:^|\/)(?:themes|t)\/([^/]+)\.json$/i

const log = createLogger('lottie-provider')

// With an address of ours the player asks no server of its maker.
DotLottie.setWasmUrl(playerUrl)

export function openLottieRenderer(options: LottieRendererOptions): LottieRenderer {
  return new PlayerRenderer(options)
}

/** A fresh copy of the file's animation, safe to play; of an archive the wanted one, else its first. */
export async function loadLottieAnimation(src: string, animationId?: string): Promise<Fields | null> {
  const animation = await readLottieFile(src, animationId)
  return animation && boundLottie(animation) ? animation : null
}

/** The same as it stands in the file. */
export async function readLottieFile(src: string, animationId?: string): Promise<Fields | null> {
  try {
    const bytes = await fetchLottie(src)
    if (!isArchive(bytes)) return readAnimation(new TextDecoder().decode(bytes))
    const entries = readBoundedArchive(bytes)
    const [path] = orderDotLottieAnimations(entries, animationId)
    const animation = path === undefined ? null : readAnimation(new TextDecoder().decode(entries.get(path)))
    if (animation) inlineDotLottieImages(animation, entries)
    return animation
  } catch (error) {
    log.warn('An animation could not be read', { src, error })
    return null
  }
}

/** What the player takes as `themeData`. */
export async function loadLottieTheme(src: string, themeId: string): Promise<string | null> {
  try {
    const bytes = await fetchLottie(src)
    const entries = isArchive(bytes) ? readBoundedArchive(bytes) : new Map<string, Uint8Array>()
    const theme = [...entries].find(([path]) => THEME_PATH.exec(path)?.[1] === themeId)
    if (!theme) return null
    const rules = parseBoundedJson(new TextDecoder().decode(theme[1]), JSON_LIMITS)
    // An expression may run on for ever.
    return JSON.stringify(rules, (key, value) => (key === 'expression' ? undefined : value))
  } catch (error) {
    log.warn('A theme could not be read', { src, error })
    return null
  }
}

class PlayerRenderer implements LottieRenderer {
  readonly ready: Promise<void>
  readonly canvas: HTMLCanvasElement | OffscreenCanvas
  isLoaded = false
  hasStopped = false
  private player: DotLottie | null = null
  private isDestroyed = false

  constructor(options: LottieRendererOptions) {
    this.canvas = options.canvas
    this.ready = this.load(options)
  }

  get totalFrames(): number {
    const frames = this.attempt((player) => player.totalFrames)
    return frames && Number.isFinite(frames) ? frames : 1
  }

  applySlots(slots: LottieSlots): void {
    for (const [id, value] of Object.entries(slots)) {
      this.attempt((player) => {
        const type = player.getSlotType(id)
        if (type === 'scalar' && isNumber(value)) player.setScalarSlot(id, value)
        const isVector = Array.isArray(value) && value.every(isNumber)
        if (type === 'vector' && isVector) player.setVectorSlot(id, value as VectorSlotValue)
      })
    }
    // Layers take their new values with another frame only.
    this.attempt((player) => {
      const frame = player.currentFrame
      player.setFrame(frame < 0.5 ? frame + 0.5 : frame - 0.5)
      player.setFrame(frame)
    })
  }

  renderFrame(frame: number): void {
    if (!this.isLoaded) return
    const isDrawn = this.attempt((player) => {
      player.setFrame(frame)
      return true
    })
    if (isDrawn) return
    this.isLoaded = false
    this.hasStopped = true
  }

  destroy(): void {
    if (this.isDestroyed) return
    this.isDestroyed = true
    this.isLoaded = false
    this.attempt((player) => player.destroy())
    this.player = null
  }

  private async load({ src, data, autoResize = false, themeData, slots = {} }: LottieRendererOptions) {
    const animation = data === undefined ? src && (await loadLottieAnimation(src)) : readAnimationText(data)
    if (this.isDestroyed) return
    const isPlayable = animation && (await this.play(JSON.stringify(animation), autoResize))
    if (this.isDestroyed) return
    if (!isPlayable) {
      log.warn('lottie load failed', { src })
      return
    }
    this.isLoaded = true
    if (themeData) this.attempt((player) => player.setThemeData(themeData))
    this.applySlots(slots)
  }

  private play(data: string, autoResize: boolean): Promise<boolean> {
    const { canvas } = this
    // One in main memory outlives the GPU: the player paints no frame twice.
    context2D(canvas, IN_MEMORY)
    const player = new DotLottie({
      canvas,
      data,
      autoplay: false,
      loop: false,
      renderConfig: { autoResize, freezeOnOffscreen: false, ...(!autoResize && { devicePixelRatio: 1 }) },
    })
    this.player = player
    return new Promise((resolve) => {
      player.addEventListener('loadError', () => resolve(false))
      player.addEventListener('destroy', () => resolve(false))
      // It loads at once after this, and tells nothing of some files that it can't read.
      player.addEventListener('ready', () =>
        setTimeout(() => resolve(this.attempt(({ isLoaded }) => isLoaded) ?? false)),
      )
    })
  }

  private attempt<Result>(use: (player: DotLottie) => Result): Result | undefined {
    try {
      return this.player ? use(this.player) : undefined
    } catch {
      return undefined
    }
  }
}

async function fetchLottie(src: string): Promise<Uint8Array> {
  const response = await fetch(src)
  if (!response.ok) throw new Error(`The file could not be read: ${response.status}`)
  const file = await response.blob()
  if (file.size > MAX_LOTTIE_BYTES) throw new Error('The file is too large.')
  return new Uint8Array(await file.arrayBuffer())
}

function readAnimation(text: string): Fields | null {
  const animation = parseBoundedJson(text, JSON_LIMITS)
  return isRecord(animation) && readLottieInfo(animation) ? animation : null
}

function readAnimationText(text: string): Fields | null {
  try {
    const animation = readAnimation(text)
    return animation && boundLottie(animation) ? animation : null
  } catch {
    return null
  }
}

function isArchive([first, second]: Uint8Array): boolean {
  return first === 0x50 && second === 0x4b
}
