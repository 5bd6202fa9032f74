import { DOCUMENT_LIMITS } from '@quobrix/desktop-bridge/bridge'
import { ENVIRONMENT_LIMITS } from '@/assets/environment-limits'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { CurrentProjectStore } from '@/document/core/project-store'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import { readPlateInWorker, readPsdInWorker } from '../intake/image-intake'
import type { LayeredPicture } from '../intake/psd-document'
import { MAX_SVG_BYTES, repairSvg } from '../intake/svg-file'
import { MediaImportError, ofFile } from './import-errors'

const layersByFile = new WeakMap<File, LayeredPicture>()

/** The document behind a flattened picture, for as long as its file is in use. */
export function layeredPictureOf(file: File): LayeredPicture | undefined {
  return layersByFile.get(file)
}

/** The first page of a PDF or Illustrator file, at twice the size of the canvas. */
export async function drawDocument(file: File): Promise<File> {
  const draw = getDesktopBridge()?.rasterizeDocument
  if (!draw) throw new TextError(ofFile(file, newReason('errors.needsDesktop')))
  if (file.size > DOCUMENT_LIMITS.bytes) {
    const size = DOCUMENT_LIMITS.bytes / 1024 ** 2
    throw new TextError(ofFile(file, newReason('errors.largeDocument', { size })))
  }
  const canvas = CurrentProjectStore.getState().currentProject?.metadata ?? DEFAULT_CANVAS
  const side = (length: number) => Math.min(DOCUMENT_LIMITS.side, Math.round(length * 2))
  const picture = await draw({
    bytes: new Uint8Array(await file.arrayBuffer()),
    width: side(canvas.width),
    height: side(canvas.height),
  }).catch((error: Error) => {
    throw new MediaImportError('unknown', ofFile(file, reasonOf(error)), { cause: error })
  })
  return pngFile(picture as Uint8Array<ArrayBuffer>, file)
}

/** The flattened picture of a Photoshop document; its layers stay at hand. */
export async function flattenPhotoshopFile(file: File): Promise<File> {
  const read = await readPsdInWorker(file)
  if (!read.ok) throw new MediaImportError('unknown', ofFile(file, read))
  const flattened = pngFile(read.composite, file)
  if (read.layers.length + read.notes.length > 0) layersByFile.set(flattened, read)
  return flattened
}

/** A picture in high dynamic range as an ordinary one; a panorama, or what cannot be read, stays as it is. */
export async function convertHdrPlate(file: File): Promise<File> {
  if (file.size > ENVIRONMENT_LIMITS.fileBytes) return file
  const read = await readPlateInWorker(file)
  return read.ok && read.kind === 'plate' ? pngFile(read.png, file) : file
}

/** The drawing as browsers can show it; one that they do already stays as it is. */
export async function repairSvgFile(file: File): Promise<File> {
  const repaired = file.size <= MAX_SVG_BYTES && repairSvg(new Uint8Array(await file.arrayBuffer()))
  return repaired
    ? new File([repaired], file.name, { type: file.type, lastModified: file.lastModified })
    : file
}

function pngFile(bytes: Uint8Array<ArrayBuffer>, { name, lastModified }: File): File {
  return new File([bytes], `${name}.png`, { type: 'image/png', lastModified })
}
