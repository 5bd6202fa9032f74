import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { context2D } from '@/base/canvas-pool'

/** Two seconds of an empty scene; for tests alone, as all here. */
export function makeScene(fields: Partial<GraphicScene> = {}): GraphicScene {
  return {
    version: 1,
    kind: 'html',
    name: 'Scene',
    width: 160,
    height: 90,
    fps: 30,
    durationFrames: 60,
    html: '',
    css: '',
    javascript: '',
    controls: [],
    background: 'transparent',
    assets: [],
    fonts: [],
    ...fields,
  }
}

/** A picture of one colour as a file. */
export async function drawSquare(color: string): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(20, 20)
  const context = context2D(canvas)
  context.fillStyle = color
  context.fillRect(0, 0, 20, 20)
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
}
