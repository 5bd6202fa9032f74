import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { GraphicBackgroundFrame, GraphicFrameInputs } from '@quobrix/agent-core/graphics/frame-inputs'
import type { GraphicPartOverrides } from '@quobrix/agent-core/graphics/parts'
import type { PartBox } from '@/render/records'

/** All that a code-layer page needs to load its scene; sent once, with the port for everything after it. */
export interface SessionInput {
  width: number
  height: number
  fps: number
  durationFrames: number
  /** `transparent` or a hex colour. */
  background: string
  html: string
  css: string
  javascript: string
  /** The markup is a whole document, not a fragment. */
  document: boolean
  /** A style is text, as its addresses are rewritten; pages share the rest without copying it. */
  resources: { name: string; mimeType: string; content: string | Blob }[]
  /** Specifiers of scripts, to resource names. */
  imports: Record<string, string>
  /** Web addresses that the scene names, to the resources that stand in for them. */
  urls: Record<string, string>
  /** Source text of the factory of `quobrixMotion`. */
  motion: string
}

/** Times are seconds of the scene. */
export interface PageFrameRequest {
  frame: number
  time: number
  duration: number
  controls: GraphicValues
  background?: GraphicBackgroundFrame
  inputs?: GraphicFrameInputs
  parts?: GraphicPartOverrides
}

export type PageAnswer =
  | { type: 'loaded' }
  | { type: 'drawn'; image: ImageBitmap; boxes?: PartBox[] }
  /** The browser lost the canvases of the page, which draws no more. */
  | { type: 'lost' }
  /** Of the scene, unless the browser didn't paint. */
  | { type: 'failed'; message: string; isSceneFault: boolean }
