/*
 * Turns the layers of a flattened document into media of their own and arranges them in a
 * composition. Layers are stored one after another through the importer that the caller passes in,
 * and the composition is added only once all of them have an id. An ordinary failure gives up the
 * composition but keeps the layers stored so far, while an outdated import still rejects.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { CompositionsStore } from '@/document/core/compositions-store'
import { runHistoryCommand } from '@/document/core/history'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { BlendMode } from '@/document/records'
import { createLayeredImageComposition, type StoredLayer } from '../intake/layered-image'
import { type LeftOut, LeftOutNotes } from '../intake/left-out'
import type { LayeredPicture } from '../intake/psd-document'
import type { ImportedMedia, MediaMetadata } from '../records'
import { isScopeError } from '../session'
import { tellLeftOut } from './tell-left-out'

/**
 * Counts the extension too, so 246 characters are left for the stem.
 */
const LONGEST_LAYER_FILE_NAME = 250
const PNG_EXTENSION = '.png'

/**
 * At full opacity these modes pick one of the two colours, or one for each channel, instead of
 * calculating a mixture. The result is then the same for linear and for stored values.
 */
const SAME_IN_ANY_LIGHT: readonly BlendMode[] = ['normal', 'dissolve', 'darken', 'lighten']

const log = createLogger('LayeredImage')

/** Stores every layer as a picture and makes a composition of them. The flattened picture stays if that fails. */
export async function importLayeredImage(
  flattened: File,
  picture: LayeredPicture,
  projectId: string,
  importLayer: (file: File) => Promise<MediaMetadata>,
  guard?: EditGuard,
): Promise<Pick<ImportedMedia, 'layeredCompositionId' | 'layerMedia' | 'notes'>> {
  // "poster.psd.png" becomes "poster.psd", the name for the composition, the layer files and the
  // notice.
  const name = flattened.name.replace(/\.png$/i, '')
  const layerMedia: MediaMetadata[] = []
  try {
    const layers: StoredLayer[] = []
    for (const { png, ...layer } of picture.layers) {
      const file = new File([png], layerFileName(name, layer.name), {
        type: 'image/png',
        lastModified: flattened.lastModified,
      })
      const media = await importLayer(file)
      // Collected outside the try block, so that the error path can still report the layers stored
      // before a failure.
      layerMedia.push(media)
      layers.push({ ...layer, mediaId: media.id })
    }
    // Last check before the document changes.
    guard?.assertCurrent()
    const layeredCompositionId =
      layers.length > 0 ? addComposition(name, picture, layers, projectId) : undefined
    // Blending matters only where the layers are really composed, so without a composition just
    // the reader's own notes remain.
    const leftOut = [...picture.leftOut, ...(layeredCompositionId ? mixedOtherwise(layers) : [])]
    return { layerMedia, layeredCompositionId, ...tellLeftOut(name, leftOut) }
  } catch (error) {
    // An outdated import must not pass for a partly successful one, so this check and the next
    // come before the fallback.
    guard?.assertCurrent()
    if (isScopeError(error)) throw error
    log.warn('The layers of a layered image could not be imported', error)
    return { layerMedia }
  }
}

function addComposition(
  name: string,
  { width, height }: LayeredPicture,
  layers: readonly StoredLayer[],
  projectId: string,
): string | undefined {
  const { currentProject } = CurrentProjectStore.getState()
  // The person may have opened another project meanwhile; the composition must not land in that
  // one.
  if (currentProject?.id !== projectId) {
    log.warn('No timeline to add a layered image composition to')
    return undefined
  }
  const { fps } = currentProject.metadata
  const composition = createLayeredImageComposition({ name, width, height, fps, layers })
  runHistoryCommand(
    'CREATE_COMPOSITE_COMPOSITION',
    () => CompositionsStore.getState().addComposition(composition),
    { compositionId: composition.id },
  )
  return composition.id
}

/** Other programs mix colours as they are stored. */
function mixedOtherwise(layers: readonly StoredLayer[]): LeftOut[] {
  const notes = new LeftOutNotes()
  // Any other setting counts as linear, also a missing one or no open project.
  if (CurrentProjectStore.getState().currentProject?.metadata.colorBlending === 'srgb') return []
  for (const { name, visible, opacity, blendMode } of layers) {
    if (visible && (opacity < 1 || !SAME_IN_ANY_LIGHT.includes(blendMode))) notes.add('linearLight', name)
  }
  return notes.list()
}

function layerFileName(name: string, layerName: string): string {
  // The cut comes before the extension is added, so ".png" survives. After "poster.psd – ", which
  // takes 13 characters, 233 of a 270-character layer name remain.
  const stem = `${name} – ${layerName}`.slice(0, LONGEST_LAYER_FILE_NAME - PNG_EXTENSION.length)
  return `${stem}${PNG_EXTENSION}`
}
