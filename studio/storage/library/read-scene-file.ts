/*
 * Turns a picked 3D model or environment panorama into a reading for the media library: the file
 * to store, its metadata and, where one could be made, a thumbnail. Both readers leave the parsing
 * to the asset modules and turn a refusal into a `MediaImportError`, which ends the import.
 * Thumbnails are weaker: a failure while drawing or encoding one is logged and the reading goes on
 * without it. A model is stored as a newly packed GLB, while a panorama keeps the file that came
 * in.
 */
import { ENVIRONMENT_LIMITS, readEnvironmentFileInWorker } from '@/assets/environment'
import { packModelForImport } from '@/assets/import-model'
import { KNOWN_EXTENSIONS, LIGHTS } from '@/assets/model-extensions'
import type { ModelSummary, ReadRefusal } from '@/assets/records'
import { context2D } from '@/base/canvas-pool'
import { createLogger } from '@/base/logger'
import { newReason } from '@/base/text-error'
import { type LeftOut, LeftOutNotes } from '../intake/left-out'
import { libraryPorts } from '../ports'
import type { MediaMetadata } from '../records'
import { splitFileName } from '../workspace/paths'
import { type ImportErrorCode, MediaImportError, ofFile } from './import-errors'
import { describeFile, type MediaReading, type MediaThumbnail, type ReadOptions } from './media-description'

/**
 * `drawModel` records this size beside the blob without passing it to the renderer, so the two
 * have to agree.
 */
const MODEL_THUMBNAIL = { width: 640, height: 360 }
const ENVIRONMENT_THUMBNAIL = { width: 640, height: 320 }
const ENVIRONMENT_THUMBNAIL_QUALITY = 0.85

/**
 * Refusals that are not listed fall back to `asset_not_model` in `readModel`. A timeout counts as
 * a model that is too large.
 */
const MODEL_CODE_BY_REFUSAL: Partial<Record<ReadRefusal['code'], ImportErrorCode>> = {
  timeout: 'model_too_large',
  too_large: 'model_too_large',
  too_many: 'model_too_large',
  too_deep: 'model_too_large',
  unsupported: 'unsupported_model_extension',
  external_uri: 'model_external_uri',
}

const log = createLogger('ReadSceneFile')

/** Packs a glTF with the files that it names; what is stored is one GLB. */
export async function readModel(
  file: File,
  { companions, withThumbnail = true }: ReadOptions,
): Promise<MediaReading> {
  const packed = await packModelForImport(file, companions)
  if (!packed.ok) {
    const code = MODEL_CODE_BY_REFUSAL[packed.code] ?? 'asset_not_model'
    throw new MediaImportError(code, ofFile(file, packed))
  }
  const mimeType = 'model/gltf-binary'
  // Without `lastModified` the new file would carry the time of packing instead of that of the
  // picked file.
  const glb = new File([packed.glb as BlobPart], `${splitFileName(file.name).stem}.glb`, {
    type: mimeType,
    lastModified: file.lastModified,
  })
  const model = packed.metadata
  // Described from the GLB, not from the picked file, since the GLB is what gets stored. The
  // duration is that of the first animation alone, and 0 for a model that has none.
  const media: MediaMetadata = {
    ...describeFile(glb, mimeType),
    duration: model.animations[0]?.seconds ?? 0,
    codec: 'gltf',
    model,
  }
  const thumbnail = withThumbnail ? await drawModel(packed.glb, model.bounds) : undefined
  return { file: glb, media, thumbnail, leftOut: modelLosses(model) }
}

/**
 * Lights are tested first, so they get their own note whether or not `KNOWN_EXTENSIONS` holds
 * them. Other unknown extensions are noted by name.
 */
function modelLosses({ extensionsUsed }: ModelSummary): LeftOut[] {
  const notes = new LeftOutNotes()
  for (const name of extensionsUsed) {
    if (name === LIGHTS) notes.add('modelLights')
    else if (!KNOWN_EXTENSIONS.has(name)) notes.add('modelExtensions', name)
  }
  return notes.list()
}

/** A panorama that lights a 3D scene. */
export async function readEnvironment(file: File, mimeType: string): Promise<MediaReading> {
  // Checked before `arrayBuffer()` so that an oversized file is never read into memory. A file of
  // exactly the limit passes.
  if (file.size > ENVIRONMENT_LIMITS.fileBytes) {
    const size = ENVIRONMENT_LIMITS.fileBytes / 1024 / 1024
    throw new MediaImportError(
      'environment_too_large',
      ofFile(file, newReason('errors.largerThan', { size })),
    )
  }
  const read = await readEnvironmentFileInWorker(new Uint8Array(await file.arrayBuffer()), {
    thumbnail: true,
  })
  if (!read.ok) {
    const isTooLarge = read.code === 'too_large' || read.code === 'timeout'
    const code = isTooLarge ? 'environment_too_large' : 'asset_not_environment'
    throw new MediaImportError(code, ofFile(file, read))
  }
  const environment = read.metadata
  const { width, height, format } = environment
  // The fields after the spread win over what `describeFile` gives under the same names.
  const media: MediaMetadata = { ...describeFile(file, mimeType), width, height, codec: format, environment }
  return { file, media, thumbnail: read.thumbnail && (await encodePanorama(read.thumbnail)) }
}

async function drawModel(
  glb: Uint8Array,
  bounds: Parameters<typeof libraryPorts.renderModelThumbnail>[1],
): Promise<MediaThumbnail | undefined> {
  try {
    const blob = await libraryPorts.renderModelThumbnail(glb, bounds)
    // The port may answer without a picture, which is no error and is not logged.
    return blob ? { blob, ...MODEL_THUMBNAIL } : undefined
  } catch (error) {
    log.warn('The model thumbnail could not be rendered; the library shows its glyph', error)
    return undefined
  }
}

async function encodePanorama(pixels: Uint8Array): Promise<MediaThumbnail | undefined> {
  const { width, height } = ENVIRONMENT_THUMBNAIL
  try {
    const canvas = new OffscreenCanvas(width, height)
    // `ImageData` takes only a clamped array and throws if the length does not fit the size: 640 ×
    // 320 pixels of 4 bytes are 819,200 bytes. Such a throw costs just the thumbnail.
    const picture = new ImageData(new Uint8ClampedArray(pixels), width, height)
    context2D(canvas).putImageData(picture, 0, 0)
    const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality: ENVIRONMENT_THUMBNAIL_QUALITY })
    return { blob, width, height }
  } catch (error) {
    log.warn('The environment thumbnail could not be made; the library shows its glyph', error)
    return undefined
  }
}
