/*
 * Counts GPU and canvas work by wrapping methods on the prototypes of the browser's own classes,
 * so objects that exist already are watched too. The calls of a render pass do not tell its size,
 * so the texture is followed from its view to the pass. The wrappers stay for the life of the
 * page, and a second watcher would wrap them again.
 */
import type { CanvasSettings2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'

const CANVAS_CALLS = ['drawImage', 'fillRect', 'clearRect', 'reset', 'getImageData', 'putImageData'] as const

/**
 * Notes every pass, copy, upload and read-back of this page by its size and format, as
 * `pass linear-over: 1920×1080 rgba16float`, with those of 2D canvases. `take` answers how often each came since the
 * last time.
 */
export function watchGpuWork(): { take(): ReadonlyMap<string, number> } {
  let work = new Map<string, number>()
  const note = (action: string, { width, height }: Size, format: string) => {
    const entry = `${action}: ${width}×${height} ${format}`
    work.set(entry, (work.get(entry) ?? 0) + 1)
  }
  // The extent must be a list such as `[1920, 1080]`; an object with `width` and `height` cannot
  // be taken apart this way and would throw.
  const noteCopy = (action: string, { format }: GPUTexture, extent: GPUExtent3D | Iterable<number>) => {
    const [width = 0, height = 0] = extent as Iterable<number>
    note(action, { width, height }, format)
  }

  // Holds both views and passes as keys, weakly, so that watching does not keep them alive.
  const targetOf = new WeakMap<object, GPUTexture>()
  // Forgets the pass once it is noted, so each counts once, under the label of its first pipeline.
  // `end` then finds a target only if no pipeline was set, which makes the pass a mere `clear`.
  const notePass = (action: string, pass: GPURenderPassEncoder) => {
    const target = targetOf.get(pass)
    if (target) note(action, target, target.format)
    targetOf.delete(pass)
  }
  after(GPUTexture.prototype, 'createView', (texture, _, view) => targetOf.set(view, texture))
  // Goes by the first colour attachment alone; a pass without one, or with a view it does not
  // know, is not counted.
  after(GPUCommandEncoder.prototype, 'beginRenderPass', (_, [{ colorAttachments }], pass) => {
    const [attachment] = colorAttachments
    const target = attachment && targetOf.get(attachment.view)
    if (target) targetOf.set(pass, target)
  })
  after(GPURenderPassEncoder.prototype, 'setPipeline', (pass, [{ label }]) => notePass(`pass ${label}`, pass))
  after(GPURenderPassEncoder.prototype, 'end', (pass) => notePass('clear', pass))

  const { prototype: encoder } = GPUCommandEncoder
  after(encoder, 'copyTextureToTexture', (_, [, { texture }, size]) => noteCopy('copy', texture, size))
  // Here the texture is the source, while the other copies are noted by the texture they write to.
  after(encoder, 'copyTextureToBuffer', (_, [{ texture }, , size]) => noteCopy('read-back', texture, size))
  const { prototype: queue } = GPUQueue
  after(queue, 'copyExternalImageToTexture', (_, [, { texture }, size]) => noteCopy('upload', texture, size))
  after(queue, 'writeTexture', (_, [{ texture }, , , size]) => noteCopy('upload of pixels', texture, size))
  for (const name of CANVAS_CALLS) {
    after(OffscreenCanvasRenderingContext2D.prototype, name, (context) => {
      const { colorType }: CanvasSettings2D = (
        context as unknown as CanvasRenderingContext2D
      ).getContextAttributes()
      // The size is that of the whole canvas, not of the area drawn: a small `fillRect` on a
      // 1280×720 canvas counts as 1280×720.
      note(`canvas ${name}`, context.canvas, colorType ?? 'unorm8')
    })
  }
  return {
    take() {
      const taken = work
      // A new map instead of `clear`, so that the one handed out keeps its counts.
      work = new Map()
      return taken
    },
  }
}

/**
 * Replaces a method by one that calls the original with the same `this` and arguments, shows the
 * outcome to `observe`, and returns it unchanged. If the original throws, nothing is observed.
 */
function after<Target extends object, Name extends keyof Target>(
  target: Target,
  name: Name,
  observe: (
    self: Target,
    request: Target[Name] extends (...request: infer Request) => unknown ? Request : never,
    result: Target[Name] extends (...request: never[]) => infer Result ? Result : never,
  ) => void,
): void {
  const method = target[name] as (...request: unknown[]) => unknown
  Object.assign(target, {
    [name](this: Target, ...request: unknown[]) {
      const result = method.apply(this, request)
      observe(this, request as never, result as never)
      return result
    },
  })
}
