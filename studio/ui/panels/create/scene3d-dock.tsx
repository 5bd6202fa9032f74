/*
 * Draws the side panel that adds solids, lights, a camera or model files to a 3D scene. The solid,
 * light and camera buttons go straight to a scene command, while a model file passes through the
 * media library first and is then placed by its media id. The import button and the list of
 * library models meet in `placeModel`, so that a listed model can be placed again without another
 * import. The panel holds no scene state of its own, just the flag that blocks a second import
 * while one runs.
 */
import { PRIMITIVE_SHAPES } from '@quobrix/agent-core/operations/scene-3d'
import {
  Box,
  Camera,
  Circle,
  Cone,
  Cylinder,
  FileBox,
  Globe,
  Lightbulb,
  Spotlight,
  Square,
  Sun,
  SunDim,
  Torus,
} from 'lucide'
import { useEffect, useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import type { LightType, PrimitiveShape } from '@/document/records'
import { addCameraLayer } from '@/scene3d/commands/cameras'
import { addLightLayer, LIGHT_TYPES } from '@/scene3d/commands/lights'
import { addPrimitiveLayer, placeModel } from '@/scene3d/commands/solids'
import { preloadScene3DPass } from '@/scene3d/pass/load-pass'
import { hasMediaFilePickerSupport, showMediaFilePicker } from '@/storage/library/file-picker'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { importForPlacement, pickPlainFiles } from '../media/import-media'
import './scene3d-dock.css'

/**
 * Icons are made once at module level. A component created during a render would be a new type
 * each time, and React would mount it afresh. This one serves the box shape and the rows of the
 * library list alike.
 */
const ModelIcon = createIcon(Box, 'ModelIcon')
const CameraIcon = createIcon(Camera, 'CameraIcon')
const ModelFileIcon = createIcon(FileBox, 'ModelFileIcon')

/**
 * The `Record` makes the compiler ask for an icon as soon as `PrimitiveShape` gains a member, so
 * the lookup in `PrimitivePicker` needs no fallback.
 */
const PRIMITIVE_ICONS: Record<PrimitiveShape, IconComponent> = {
  box: ModelIcon,
  sphere: createIcon(Circle, 'SphereIcon'),
  plane: createIcon(Square, 'PlaneIcon'),
  cylinder: createIcon(Cylinder, 'CylinderIcon'),
  torus: createIcon(Torus, 'TorusIcon'),
  cone: createIcon(Cone, 'ConeIcon'),
}

const LIGHT_ICONS: Record<LightType, IconComponent> = {
  directional: createIcon(Sun, 'DirectionalLightIcon'),
  spot: createIcon(Spotlight, 'SpotLightIcon'),
  point: createIcon(Lightbulb, 'PointLightIcon'),
  ambient: createIcon(SunDim, 'AmbientLightIcon'),
  environment: createIcon(Globe, 'EnvironmentLightIcon'),
}

/**
 * Counts rows of the list, not media items: items without a model are dropped before the cut.
 */
const MOST_LISTED_MODELS = 6

/** What a person adds to a 3D scene. It stands in the side panel, so that several things can follow each other. */
export function Scene3DDock() {
  // The effect below has an empty dependency list, so the preload starts when the panel mounts and
  // not at each click. A failed preload is swallowed there and leaves the buttons usable.
  const translate = useTranslate()
  // It comes while the person chooses.
  useEffect(() => void preloadScene3DPass().catch(() => {}), [])
  return (
    <div className="quobrix-scene3d-dock">
      <PrimitivePicker />
      <LightPicker />
      <section>
        <h3>{translate('editor.propertiesSidebar.kind.camera')}</h3>
        <p>{translate('scene3d.create.cameraHint')}</p>
        <Button variant="secondary" onClick={addCameraLayer}>
          <CameraIcon size={14} />
          {translate('editor.propertiesSidebar.kind.camera')}
        </Button>
      </section>
      <section>
        <h3>{translate('scene3d.model.title')}</h3>
        <p>{translate('scene3d.create.modelHint')}</p>
        <ImportModelButton />
        <ModelLibraryList />
      </section>
    </div>
  )
}

function PrimitivePicker() {
  const translate = useTranslate()
  return (
    <section>
      <h3>{translate('scene3d.create.solids')}</h3>
      <p>{translate('scene3d.create.primitiveHint')}</p>
      <div data-columns="3">
        {PRIMITIVE_SHAPES.map((shape) => {
          const Icon = PRIMITIVE_ICONS[shape]
          return (
            <Button key={shape} variant="secondary" onClick={() => addPrimitiveLayer(shape)}>
              <Icon size={20} />
              {translate(`scene3d.primitive.shapes.${shape}`)}
            </Button>
          )
        })}
      </div>
    </section>
  )
}

function LightPicker() {
  const translate = useTranslate()
  // `addLightLayer` reports a refusal through a falsy result rather than by throwing, so the
  // result has to be tested here or the click would seem to do nothing.
  const add = (type: LightType) => {
    if (!addLightLayer(type)) notices.error(translate('scene3d.create.lightRefused'))
  }
  return (
    <section>
      <h3>{translate('scene3d.create.lights')}</h3>
      <p>{translate('scene3d.create.lightHint')}</p>
      <div data-columns="2">
        {LIGHT_TYPES.map((type) => {
          const Icon = LIGHT_ICONS[type]
          return (
            <Button key={type} variant="secondary" onClick={() => add(type)}>
              <Icon size={14} />
              <span data-tooltip="">{translate(`scene3d.create.lightTypes.${type}`)}</span>
            </Button>
          )
        })}
      </div>
    </section>
  )
}

function ImportModelButton() {
  const translate = useTranslate()
  const [isImporting, setImporting] = useState(false)
  // Handles its own errors, which is why the click handler can drop the promise with `void`.
  const add = async () => {
    setImporting(true)
    try {
      // `pickModels` is awaited once, before the loop, so no model is placed until all chosen
      // files are imported. If the import throws, the scene stays as it was.
      for (const { id } of await pickModels()) placeModel(id)
    } catch (error) {
      notices.error(errorText(error as Error, translate('common.tryAgain')))
    } finally {
      // Runs after a failure too; otherwise the button would stay disabled until the panel mounts
      // again.
      setImporting(false)
    }
  }
  return (
    <Button variant="secondary" disabled={isImporting} onClick={() => void add()}>
      <ModelFileIcon size={14} />
      {translate('scene3d.create.model')}
    </Button>
  )
}

/** Files that lie beside a `.gltf` come with it only where the browser tells where they lie. */
async function pickModels(): Promise<readonly { id: string }[]> {
  if (hasMediaFilePickerSupport()) {
    return importForPlacement(await showMediaFilePicker({ multiple: true }))
  }
  // Without that picker the choice is narrowed to `.glb`, which can carry its buffers and textures
  // in the one file.
  const files = await pickPlainFiles({ accept: '.glb' })
  const { importMediaFromFile } = MediaLibraryStore.getState()
  // `Promise.all` keeps the order of the chosen files, and one rejected import rejects the whole
  // call. `flat` then joins the results into a single list of items with ids.
  return (await Promise.all(files.map((file) => importMediaFromFile(file)))).flat()
}

/** The newest models of the library. */
function ModelLibraryList() {
  const translate = useTranslate()
  const mediaItems = useStore(MediaLibraryStore, (state) => state.mediaItems)
  // Takes the end of the library list as the newest. With eight models m1 to m8 the cut keeps m3
  // to m8, and the reversal below shows m8 first. `toReversed` copies, so the order held here is
  // untouched.
  const models = mediaItems
    .flatMap(({ id, fileName, model }) => (model ? { id, fileName, count: model.triangles } : []))
    .slice(-MOST_LISTED_MODELS)
  if (models.length === 0) return null
  return (
    <div data-testid="create-dock-library-models">
      {models.toReversed().map(({ id, fileName, count }) => {
        // `count` goes into the text twice: as the bare number, and as `triangles`, grouped the
        // way the language of the page writes numbers.
        return (
          <Button key={id} variant="ghost" onClick={() => placeModel(id)}>
            <ModelIcon size={14} />
            <span data-tooltip="">{fileName}</span>
            <small>
              {translate('scene3d.library.triangles', {
                count,
                triangles: count.toLocaleString(document.documentElement.lang),
              })}
            </small>
          </Button>
        )
      })}
    </div>
  )
}
