/*
 * Checks the images, textures and materials of a model and adds up what they will cost in memory.
 * Images are probed from their buffer views, textures turn the probed sizes into bytes for each
 * source, and materials charge those bytes again where a reference needs a copy of its own. That
 * order is fixed by the data: each step looks up the results of the one before by index. View data
 * and texture memory are charged separately on the same budget.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { throwReaderError } from './bounded-reading'
import type { ViewRecord } from './gltf-records'
import { type ImageProbe, probeImage } from './image-probe'
import {
  checkModelCount,
  type JsonObject,
  readExtensionEntry,
  readObjectList,
  readOptionalIndex,
  readRequiredIndex,
} from './json-fields'
import type { DecodeBudget, ModelLimits } from './model-limits'

const SOURCE_EXTENSIONS = ['KHR_texture_basisu', 'EXT_texture_webp', 'EXT_texture_avif']

/** Four bytes and their smaller levels, held on the GPU, in the engine and while they are uploaded. */
const BYTES_A_TEXEL = 16 / 3

/** What one more copy of each source of a texture costs. */
export interface TextureRecord {
  /**
   * The plain source comes first if there is one, then those of the extensions in the order of
   * their list.
   */
  sourceBytes: readonly number[]
}

export function readImages(
  description: JsonObject,
  views: readonly ViewRecord[],
  limits: ModelLimits,
): ImageProbe[] {
  const images = readObjectList(description, 'images', 'images')
  checkModelCount(images.length, limits.images, 'images')
  return images.map((image) => {
    if (image.uri !== undefined) {
      throwReaderError('external_uri', 'An image points outside the file.')
    }
    const view = views[readRequiredIndex(image.bufferView, views.length, 'An image’s buffer view')]!
    // A view has no data when its bytes are only there in compressed form, and a picture can't be
    // probed from that.
    if (!view.data) throwReaderError('malformed', 'An image is stored compressed.')
    const probe = probeModelImage(view.data)
    // The longer side decides, so a narrow picture can be refused for its height alone.
    if (Math.max(probe.width, probe.height) > limits.imageEdge) {
      throwReaderError('too_large', `An image is larger than ${limits.imageEdge} pixels.`)
    }
    return probe
  })
}

export function probeModelImage(bytes: Uint8Array): ImageProbe {
  return (
    probeImage(bytes) ??
    throwReaderError('malformed', 'An image is not a PNG, JPEG, WebP, AVIF or KTX2 file.')
  )
}

/** Every view that accessors and images read as it is, once. */
export function chargeViewData(
  description: JsonObject,
  views: readonly ViewRecord[],
  budget: DecodeBudget,
): void {
  const accessors = readObjectList(description, 'accessors', 'accessors')
  const sparse = accessors.flatMap((accessor) => (isRecord(accessor.sparse) ? [accessor.sparse] : []))
  const readers = [
    ...accessors,
    ...readObjectList(description, 'images', 'images'),
    ...sparse.flatMap(({ indices, values }) => [indices, values] as JsonObject[]),
  ]
  // The set makes a view shared by several accessors count once. Readers without a view put
  // undefined in it, which is skipped.
  for (const index of new Set(readers.map(({ bufferView }) => bufferView))) {
    const view = typeof index === 'number' ? views[index] : undefined
    // Compressed views have no data here and were charged with their decoded size when they were
    // read.
    if (view?.data) budget.decode(view.byteLength)
  }
}

export function readTextures(
  description: JsonObject,
  images: readonly ImageProbe[],
  limits: ModelLimits,
  budget: DecodeBudget,
): TextureRecord[] {
  const samplers = readObjectList(description, 'samplers', 'samplers')
  checkModelCount(samplers.length, limits.samplers, 'samplers')
  const textures = readObjectList(description, 'textures', 'textures')
  checkModelCount(textures.length, limits.textures, 'textures')
  return textures.map((texture) => {
    const source = readOptionalIndex(texture.source, images.length, 'A texture’s image')
    // Called for its range check alone; the sampler isn't needed afterwards.
    readOptionalIndex(texture.sampler, samplers.length, 'A texture’s sampler')
    const others = SOURCE_EXTENSIONS.map((name) =>
      readOptionalIndex(readExtensionEntry(texture, name)?.source, images.length, `A ${name} image`),
    )
    // Compares with undefined because 0 is a valid image index.
    const sources = [source, ...others].filter((index) => index !== undefined)
    const sourceBytes = sources.map((index) => texelBytes(images[index]!))
    // All sources are charged, not just the one that will be shown. Two textures with the same
    // image are charged twice.
    for (const bytes of sourceBytes) budget.textureMemory(bytes)
    return { sourceBytes }
  })
}

function texelBytes({ width, height, depth = 1, layers = 1, faces = 1 }: ImageProbe): number {
  // Missing depth, layers and faces count as 1. A picture of 3 by 2 costs 6 × 16 / 3 = 32 bytes,
  // and one with six faces six times that.
  return width * height * depth * layers * faces * BYTES_A_TEXEL
}

export function checkMaterials(
  description: JsonObject,
  textures: readonly TextureRecord[],
  limits: ModelLimits,
  budget: DecodeBudget,
): void {
  const materials = readObjectList(description, 'materials', 'materials')
  checkModelCount(materials.length, limits.materials, 'materials')
  for (const material of materials) checkTextureReferences(material, textures, budget)
}

/** Material extensions hold references at any depth. */
function checkTextureReferences(
  value: unknown,
  textures: readonly TextureRecord[],
  budget: DecodeBudget,
): void {
  // Ends the descent at strings, numbers, booleans and null. The depth of the recursion is that of
  // the parsed JSON, which the parser limits.
  if (typeof value !== 'object' || value === null) return
  for (const [key, field] of Object.entries(value)) {
    // Matches fields by the end of their name, such as normalTexture. Keys of an array are
    // positions, so they never count as names.
    if (!Array.isArray(value) && key.endsWith('Texture') && isRecord(field)) {
      const index = readRequiredIndex(field.index, textures.length, 'A material texture')
      // The engine makes such a texture anew, with its own coordinates.
      const isCopy =
        (typeof field.texCoord === 'number' && field.texCoord > 0) ||
        readExtensionEntry(field, 'KHR_texture_transform') !== undefined
      // Charged for each reference, without looking for equal ones: two materials that transform
      // the same texture pay for two copies. A texCoord of 0 or none, with no transform, adds
      // nothing.
      if (isCopy) for (const bytes of textures[index]!.sourceBytes) budget.textureMemory(bytes)
    }
    // Goes on into a texture reference as well, since its extensions may hold more of them.
    checkTextureReferences(field, textures, budget)
  }
}
