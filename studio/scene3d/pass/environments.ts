/*
 * Turns a panorama file or a drawn sky into a texture for the engine and a list of 2048 samples of
 * its light, and sums such samples into the nine coefficients of a light probe. Both sources give
 * half float rows from the top, which go through createEnvironment and are held as promises in one
 * cache, under their source or sky name. A failed read ends as null, and the store then decides
 * between an error and the studio sky.
 */
import {
  DataTexture,
  EquirectangularReflectionMapping,
  HalfFloatType,
  type LightProbe,
  LinearFilter,
  LinearSRGBColorSpace,
  RGBAFormat,
  type Texture,
} from 'three/webgpu'
import { Scene3DAssetError } from '@/assets/bounded-reading'
import { halfToFloat, readEnvironmentFileInWorker } from '@/assets/environment'
import { HALF_ONE, lightToHalf } from '@/assets/half-float'
import type { EnvironmentImage } from '@/assets/records'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { type Matrix4, placePoint4, type Vector3 } from '@/base/matrix4'
import { scale3 } from '../math/vectors'
import { RETRY_MS } from './model-store'
import type { SceneLight } from './records'
import { type SkyPreset, skyColor } from './sky'

export interface Environment {
  texture: Texture
  /** Its light from all sides; the shares add up to the whole sphere. */
  samples: readonly { direction: Vector3; light: Vector3 }[]
}

const SKY_SIZE = { width: 256, height: 128 }
/** Directions along each axis from which light is taken. */
const SAMPLES = { across: 64, down: 32 }
const KEPT_ENVIRONMENTS = 8
/** px across: of smaller panoramas the engine makes black mirrors. */
const LEAST_WIDTH = 64

const log = createLogger('Scene3DEnvironments')

type Panorama = Pick<EnvironmentImage, 'width' | 'height' | 'data'>

/** Panoramas and built-in skies that light the scene. */
export class EnvironmentStore {
  private readonly held = new LruCache<string, Promise<Environment | null>>({
    maxEntries: KEPT_ENVIRONMENTS,
    // An entry may still be loading when it is pushed out, so its texture is disposed once it has
    // arrived; a failed one has none.
    onEvict: (loading) => void loading.then((environment) => environment?.texture.dispose()),
  })

  sky(preset: SkyPreset): Promise<Environment | null> {
    return this.load(`sky:${preset}`, async () => drawSky(preset))
  }

  /** A strict render fails when the panorama can't be read; others use the studio sky. */
  async of({ src, label, environment = {} }: SceneLight, strict: boolean): Promise<Environment | null> {
    // A preset counts only where no asset is named: an asset that can't be read gives the studio
    // sky even if another preset stands beside it.
    const { assetId, preset = 'studio' } = environment
    if (!assetId) return this.sky(preset)
    const found = src ? await this.load(src, () => readPanorama(src)) : null
    if (!found && strict) {
      const problem = src ? 'could not be read' : 'has no file this session'
      throw new Scene3DAssetError('panorama', label ?? 'an environment light', assetId, problem)
    }
    return found ?? this.sky('studio')
  }

  private load(key: string, read: () => Promise<Panorama>): Promise<Environment | null> {
    // The promise itself is held, so calls that come while a panorama is still loading share that
    // one read.
    const known = this.held.get(key)
    if (known) return known
    const loading: Promise<Environment | null> = read().then(createEnvironment, (error: unknown) => {
      log.warn('An environment is left out of the scene', error)
      setTimeout(() => {
        // The null stays for RETRY_MS, so frames in between don't read again; the comparison keeps
        // this timer from removing a newer entry under the same key.
        if (this.held.get(key) === loading) this.held.delete(key)
      }, RETRY_MS)
      return null
    })
    this.held.set(key, loading)
    return loading
  }
}

/** What each probe gives: from frame to frame it seldom changes. */
const given = new WeakMap<LightProbe, Pick<Environment, 'samples'> & { turn: Matrix4 }>()

/** The engine's probe then gives the light that falls on a surface from all sides. */
export function setProbe(
  probe: LightProbe,
  { samples }: Environment,
  turn: Matrix4,
  intensity: number,
): void {
  probe.intensity = intensity
  // The samples are compared as one array, by identity, and the turn number by number. The turn is
  // kept without a copy, so a new turn has to come in a new matrix to be noticed.
  const last = given.get(probe)
  if (last?.samples === samples && last.turn.every((value, at) => value === turn[at])) return
  given.set(probe, { samples, turn })
  // Light of 1 from everywhere gives a first coefficient of 4π × 0.282095 ≈ 3.545, and the others
  // come out close to 0.
  const sums = Array.from({ length: 9 }, () => [0, 0, 0] as [number, number, number])
  for (const { direction, light } of samples) {
    const basis = harmonicBasis(placePoint4(turn, direction))
    for (const [index, value] of basis.entries()) {
      const sum = sums[index]!
      for (let channel = 0; channel < 3; channel++) sum[channel]! += light[channel]! * value
    }
  }
  for (const [index, color] of sums.entries()) probe.sh.coefficients[index]!.set(...color)
}

async function readPanorama(src: string): Promise<Panorama> {
  const response = await fetch(src)
  const reading = await readEnvironmentFileInWorker(new Uint8Array(await response.arrayBuffer()))
  if (!reading.ok) throw new Error(reading.message)
  const { width, height, data } = reading.image
  return enlarge({ width, height, data: turnAhead(data, width) })
}

function enlarge({ width, height, data }: Panorama): Panorama {
  // A width of 20 gives 4 times, so 80 px; from 64 px on the factor is 1 and the data goes through
  // as it is.
  const times = Math.ceil(LEAST_WIDTH / width)
  if (times === 1) return { width, height, data }
  const size = { width: width * times, height: height * times }
  const enlarged = new Uint16Array(size.width * size.height * 4)
  for (let at = 0; at < enlarged.length; at += 4) {
    const [column, row] = [(at / 4) % size.width, Math.floor(at / 4 / size.width)]
    // Each source pixel fills a square block: at 4 times, columns 4 to 7 all read source column 1.
    const start = (Math.floor(row / times) * width + Math.floor(column / times)) * 4
    enlarged.set(data.subarray(start, start + 4), at)
  }
  return { ...size, data: enlarged }
}

/** The middle of a panorama lies ahead of the viewer, which is a quarter turn from where the engine has it. */
function turnAhead(data: Uint16Array, width: number): Uint16Array {
  const rowLength = width * 4
  // Counted in numbers, four to a pixel. At a width of 1024, 256 pixels leave the left end of each
  // row and join its right end, which brings the middle from column 512 to 256.
  const shift = Math.round(width / 4) * 4
  const turned = new Uint16Array(data.length)
  for (let start = 0; start < data.length; start += rowLength) {
    const end = start + rowLength
    turned.set(data.subarray(start + shift, end), start)
    turned.set(data.subarray(start, start + shift), end - shift)
  }
  return turned
}

function drawSky(preset: SkyPreset): Panorama {
  const { width, height } = SKY_SIZE
  const data = new Uint16Array(width * height * 4).fill(HALF_ONE)
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      // The halves aim at the middle of the pixel. The direction is already in the engine's terms,
      // so a sky needs no turnAhead.
      const color = skyColor(preset, panoramaDirection((column + 0.5) / width, (row + 0.5) / height))
      data.set(color.map(lightToHalf), (row * width + column) * 4)
    }
  }
  return { width, height, data }
}

function createEnvironment({ width, height, data }: Panorama): Environment {
  // Only the texture gets the flipped rows; sampleLight reads them from the top, as
  // panoramaDirection counts.
  const texture = new DataTexture(flipRows(data, width), width, height, RGBAFormat, HalfFloatType)
  texture.mapping = EquirectangularReflectionMapping
  texture.colorSpace = LinearSRGBColorSpace
  texture.minFilter = LinearFilter
  texture.magFilter = LinearFilter
  texture.needsUpdate = true
  return { texture, samples: sampleLight({ width, height, data }) }
}

/** The engine's panoramas start at the bottom. */
function flipRows(data: Uint16Array, width: number): Uint16Array<ArrayBuffer> {
  const rowLength = width * 4
  const flipped = new Uint16Array(data.length)
  for (let start = 0; start < data.length; start += rowLength) {
    flipped.set(data.subarray(start, start + rowLength), data.length - start - rowLength)
  }
  return flipped
}

/** Where the engine looks for a point of the panorama, counted from its top left corner. */
function panoramaDirection(u: number, v: number): Vector3 {
  // The middle of the picture, u 0.5, lies along +x and u 0.25 along -z; v 0 is straight up and v
  // 1 straight down.
  const around = (u - 0.5) * 2 * Math.PI
  const down = v * Math.PI
  return [Math.sin(down) * Math.cos(around), Math.cos(down), Math.sin(down) * Math.sin(around)]
}

function sampleLight(panorama: Panorama): Environment['samples'] {
  const { across, down } = SAMPLES
  const cells = Array.from({ length: across * down }, (_, index) => {
    const [column, row] = [index % across, Math.floor(index / across)]
    return {
      weight: Math.sin(((row + 0.5) / down) * Math.PI),
      direction: panoramaDirection((column + 0.5) / across, (row + 0.5) / down),
      color: averageLight(panorama, column, row),
    }
  })
  // Rows near the poles cover less of the sphere, hence the sine as their weight; the scale makes
  // all weights add up to 4π.
  const scale = (4 * Math.PI) / cells.reduce((sum, { weight }) => sum + weight, 0)
  return cells.map(({ weight, direction, color }) => ({ direction, light: scale3(color, weight * scale) }))
}

function averageLight({ width, height, data }: Panorama, column: number, row: number): Vector3 {
  const { across, down } = SAMPLES
  // Large panoramas are read sparsely: at 4096 px a cell is 64 px wide and every 16th is read,
  // while at 256 px its 4 px are all read.
  const step = Math.max(1, Math.floor(width / across / 4))
  const sum: [number, number, number] = [0, 0, 0]
  let count = 0
  // The end lies at least one pixel past the start, so a panorama with fewer rows than cells still
  // gives each cell a value and the count can't stay 0.
  const end = (index: number, cells: number, side: number) =>
    Math.max(Math.floor((index * side) / cells) + 1, Math.floor(((index + 1) * side) / cells))
  for (let y = Math.floor((row * height) / down); y < end(row, down, height); y += step) {
    for (let x = Math.floor((column * width) / across); x < end(column, across, width); x += step) {
      const start = (Math.min(y, height - 1) * width + Math.min(x, width - 1)) * 4
      for (let channel = 0; channel < 3; channel++) sum[channel]! += halfToFloat(data[start + channel]!)
      count++
    }
  }
  return [sum[0] / count, sum[1] / count, sum[2] / count]
}

/** In the order and with the factors of the engine's probes. */
function harmonicBasis([x, y, z]: Vector3): number[] {
  // Straight up, [0, 1, 0], gives 0.282095, 0.488603, 0, 0, 0, 0, -0.315392, 0, -0.546274.
  return [
    0.282095,
    ...[0.488603 * y, 0.488603 * z, 0.488603 * x],
    ...[1.092548 * x * y, 1.092548 * y * z, 0.315392 * (3 * z * z - 1)],
    ...[1.092548 * x * z, 0.546274 * (x * x - y * y)],
  ]
}
