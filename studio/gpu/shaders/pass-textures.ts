/*
 * Keeps the textures that shader passes hand on to one another, so that drawing a known graph at a
 * known size reuses them. Taking a set also drives the clock: a set taken twice at one count moves
 * the count on, and idleness is measured against that count. Every taking ends in an eviction by
 * age, replacement, number of sizes and total bytes, which destroys the textures it lets go.
 */
import type { ShaderPassTextures, ShaderProgramGraph } from './records'

interface TextureSet {
  graph: ShaderProgramGraph
  owner: string
  width: number
  height: number
  textures: readonly GPUTexture[]
  bytes: number
  /** The pool's frame count when it was last taken. */
  used: number
}

const MAX_BYTES = 256 * 1024 * 1024
const KEPT_FRAMES = 240
const KEPT_SETS_OF_A_GRAPH = 2
const HALF_FLOAT_TEXEL_BYTES = 8

/** The textures between the passes of shaders, for as long as they are drawn. */
export class ShaderPassTexturePool implements ShaderPassTextures {
  /** Least recently used first. */
  private held: TextureSet[] = []
  private frame = 0

  /** One for each pass, of the frame's size at the pass's scale. */
  acquire(
    device: GPUDevice,
    graph: ShaderProgramGraph,
    owner: string,
    width: number,
    height: number,
  ): readonly GPUTexture[] {
    // The owner is not part of the key, so owners that draw one graph at one size share a set.
    const known = this.held.find((set) => set.graph === graph && set.width === width && set.height === height)
    // Taken twice at one count: a new frame has begun.
    if (known?.used === this.frame) this.frame++
    const set = known ?? makeTextureSet(device, graph, owner, width, height)
    set.used = this.frame
    // Moving the set to the end keeps the list in order of use, which the cuts by number and by
    // bytes rely on.
    this.held = [...this.held.filter((other) => other !== set), set]
    this.dropIdle(set)
    return set.textures
  }

  release(graph: ShaderProgramGraph): void {
    this.drop((set) => set.graph === graph)
  }

  clear(): void {
    this.drop(() => true)
  }

  private dropIdle(fresh: TextureSet): void {
    // At count 5 a set last taken at 4 still counts as live, since its turn in this frame may be
    // yet to come; one taken at 3 is stale.
    const isStale = (set: TextureSet) => set.used < this.frame - 1
    const isReplaced = (set: TextureSet) => set.owner === fresh.owner && set.graph !== fresh.graph
    this.drop((set) => set.used < this.frame - KEPT_FRAMES || (isStale(set) && isReplaced(set)))

    const ofGraph = this.held.filter((set) => set.graph === fresh.graph)
    // With three sets the excess is one, taken from the oldest stale ones. Sets in use stay even
    // when there are more than two.
    const excess = new Set(
      ofGraph.filter(isStale).slice(0, Math.max(0, ofGraph.length - KEPT_SETS_OF_A_GRAPH)),
    )
    this.drop((set) => excess.has(set))

    let bytes = this.held.reduce((sum, set) => sum + set.bytes, 0)
    // The sum shrinks as the oldest sets go, so dropping stops once the rest fits. Sets in use
    // stay even above the limit.
    this.drop((set) => {
      if (bytes <= MAX_BYTES || !isStale(set)) return false
      bytes -= set.bytes
      return true
    })
  }

  private drop(isGone: (set: TextureSet) => boolean): void {
    this.held = this.held.filter((set) => {
      if (!isGone(set)) return true
      for (const texture of set.textures) texture.destroy()
      return false
    })
  }
}

function makeTextureSet(
  device: GPUDevice,
  graph: ShaderProgramGraph,
  owner: string,
  width: number,
  height: number,
): TextureSet {
  const textures = createPassTextures(device, graph, width, height)
  const texels = textures.reduce((sum, texture) => sum + texture.width * texture.height, 0)
  return { graph, owner, width, height, textures, bytes: texels * HALF_FLOAT_TEXEL_BYTES, used: 0 }
}

/** Indexed by pass; the last one has none where it draws the layer itself. */
export function createPassTextures(
  device: GPUDevice,
  graph: ShaderProgramGraph,
  width: number,
  height: number,
): GPUTexture[] {
  // The filter keeps the order of the steps, so a texture's index equals its pass number only
  // while the steps are listed in pass order.
  const passes = graph.steps.filter(({ plan }) => !plan.final && plan.pass >= 0)
  return passes.map(({ plan: { name, scale } }) =>
    device.createTexture({
      label: `shader-pass-${name}`,
      size: passSize(width, height, scale),
      format: 'rgba16float',
      usage:
        GPUTextureUsage.TEXTURE_BINDING |
        GPUTextureUsage.STORAGE_BINDING |
        GPUTextureUsage.RENDER_ATTACHMENT |
        GPUTextureUsage.COPY_SRC,
    }),
  )
}

function passSize(width: number, height: number, scale: number): [width: number, height: number] {
  // Rounds up and never reaches zero, which no texture may have: 101 at scale 0.5 gives 51.
  return [Math.max(1, Math.ceil(width * scale)), Math.max(1, Math.ceil(height * scale))]
}
