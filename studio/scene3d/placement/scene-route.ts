/*
 * Builds the 3D scene of a composition on demand. A factory checks that a 3D layer is on a shown
 * track, fills in canvas settings and makes one source, from which a resolver is created and kept
 * for each requested moment. The source evaluates items in authored px and scales the results to
 * the drawn surface afterwards, so resolvers work in surface px throughout. Two separate decisions
 * sit beside this: which engine draws the composition, and whether a layer can share a scene with
 * its neighbours.
 */
import type { CanvasSettings, EvaluationContext } from '@/animation/records'
import {
  buildEvaluationContext,
  evaluateItemAtFrame,
  evaluateLayer3D,
} from '@/animation/values/evaluate-item'
import { expressionContextForFrame } from '@/animation/values/expression-context'
import { createTransformResolver } from '@/animation/values/item-transform'
import { createTransformSession, worldTransformOf } from '@/animation/values/parents'
import { coversFrame } from '@/document/core/item-rules'
import { hasAny, pictureTraits } from '@/document/core/picture-traits'
import { normalizeDepthOfField } from '@/document/load/feature-fields'
import type {
  Composition,
  Marker,
  MotionBlurSettings,
  Scene3DSettings,
  TimelineItem,
  Track,
} from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import { isExtrudedSolid } from '../extrusion/solid-notices'
import { defaultZoom } from '../math/layer-model'
import type { SceneAccess, SceneRoute } from '../records'
import { controllerDraws, isShutterOpen, type LayerClass, sceneNeedsPass } from '../run/scene-runs'
import { cameraPlaceAndAim, is3DByType } from './layer-lookups'
import { isPlanarItem } from './layer-plane'
import { Scene3DResolver } from './scene-resolver'
import { scaleBinding, scaleBox, scaleLight, scalePoint } from './scene-scaling'
import type { Scene3DSource, ScenePose } from './scene-source'

interface SceneContext extends Pick<EvaluationContext, 'getItem' | 'getItems' | 'getKeyframes'> {
  /** A plain canvas is drawn at its own size. */
  canvas: EvaluationContext['canvas'] & Partial<CanvasSettings>
  /**
   * Null leads to the default camera.
   */
  activeCameraAt(frame: number): string | null
}

interface SceneTimeline {
  tracks: readonly Pick<Track, 'id' | 'order' | 'visible'>[]
  items: readonly TimelineItem[]
  markers?: readonly Marker[]
  scene3d?: Scene3DSettings
}

/** What keeps a 3D layer out of the scene of its neighbours. */
export interface RunHints {
  backdropStyle?: boolean
  timeEffects?: boolean
  collapsedWithFlatLayers?: boolean
}

/** The scene of one composition; nothing without 3D layers. Make it once for a frame. */
export function makeCompositionScene3D(
  context: SceneContext,
  { tracks, items, markers, scene3d = {} }: SceneTimeline,
  compositions: ReadonlyMap<string, Composition>,
): SceneAccess | undefined {
  const trackOf = new Map(tracks.map((track) => [track.id, track]))
  // Only an explicit false excludes, so a track without the flag, or one that isn't listed, counts
  // as shown.
  const isExcluded = (trackId: string) => trackOf.get(trackId)?.visible === false
  const isDrawnIn3D = (item: TimelineItem) => item.threeD || item.type === 'model'
  if (!items.some((item) => isDrawnIn3D(item) && !isExcluded(item.trackId))) return undefined

  const { getItem, getItems, getKeyframes, activeCameraAt, canvas } = context
  const { width, height, fps } = canvas
  // Order matters here: the values before the spread are defaults that the canvas may replace,
  // while the lookups after it always come from the context. A plain canvas thus gets its drawn
  // size as its logical size.
  const settings: CanvasSettings = {
    logicalWidth: width,
    logicalHeight: height,
    colorSpace: 'srgb',
    colorBlending: 'linear',
    hdrPeak: 1,
    strictEffects: false,
    ...canvas,
    getExpressionItem: getItem,
    getExpressionItems: getItems,
    expressionCameraAt: activeCameraAt,
    getExpressionKeyframes: getKeyframes,
    expressionMarkers: markers,
    expressionCompositions:
      canvas.expressionCompositions ??
      buildEvaluationContext({ width, height, fps, items: [...items], tracks: [] }, () => compositions),
  }
  // Shared by all resolvers below, so two of them with the same time reuse the transforms worked
  // out for it.
  const source = makeSceneSource({ canvas: settings })
  const lights = items
    .filter((item) => item.type === 'light' && !item.hidden && !isExcluded(item.trackId))
    .map((item) => ({ item, id: item.id, trackOrder: trackOf.get(item.trackId)?.order ?? 0 }))
  const resolvers = new Map<string, Scene3DResolver>()
  return {
    route: chooseSceneRoute(items, isExcluded, undefined, {
      settings: scene3d,
      motionBlur: canvas.motionBlur,
    }),
    settings: scene3d,
    // Keys are read at `time`, but the active camera and the shining lights are chosen at `frame`.
    // For example, at(10.25, 10) and at(10.5, 10) use the same camera item and lights, each
    // evaluated at its own moment, and get separate resolvers under "10.25 10" and "10.5 10".
    at(time, frame = time) {
      const key = `${time} ${frame}`
      const known = resolvers.get(key)
      if (known) return known
      const shining = lights.filter(({ item }) => coversFrame(item, frame))
      const resolver = new Scene3DResolver(source, time, activeCameraAt(frame), shining)
      resolvers.set(key, resolver)
      return resolver
    },
  }
}

/** The 3D engine draws what planes on a 2D canvas can't show. */
export function chooseSceneRoute(
  items: readonly TimelineItem[],
  isTrackExcluded: (trackId: string) => boolean,
  forced: SceneRoute | undefined,
  { settings, motionBlur }: { settings: Scene3DSettings; motionBlur?: MotionBlurSettings },
): SceneRoute {
  if (forced) return forced
  if (sceneNeedsPass(settings)) return 'pass'
  const blurs = isShutterOpen(motionBlur)
  const needsPass = (item: TimelineItem) =>
    is3DByType(item) || isExtrudedSolid(item) || (blurs && item.threeD && item.motionBlur)
  // A single such layer on a shown track sends the whole composition to the 3D engine.
  return items.some((item) => !isTrackExcluded(item.trackId) && needsPass(item)) ? 'pass' : 'classic'
}

/** For `groupScene3dRuns`. */
export function classifyLayerFor3DRun(item: TimelineItem, hints: RunHints): LayerClass {
  const { type, threeD } = item
  // Must come before the 3D test, or a camera or light without `threeD` would count as a breaker.
  if (type === 'camera' || type === 'light' || type === 'audio') return 'invisible'
  if (type === 'controller' && !controllerDraws(item)) return 'invisible'
  const isIn3D = threeD || type === 'model'
  // A 3D layer breaks the run too when its picture blends or reads.
  if (!isIn3D || hasAny(pictureTraits(item), ['blends', 'reads'])) return 'breaker'
  // One true hint is enough; with no hints set the layer is a member.
  return Object.values(hints).some(Boolean) ? 'breaker' : 'member'
}

/** Feeds a resolver from the keys of a timeline, in px of the surface that is drawn. */
export function makeSceneSource({ canvas }: { canvas: CanvasSettings }): Scene3DSource {
  const scale = outputScale(canvas)
  const { getExpressionItem: getItem, getExpressionKeyframes: getKeyframes, fps } = canvas
  // Transforms are evaluated against the authored size and scaled once at the end: with 1920
  // authored and 960 drawn, an x of 400 becomes 200.
  const authored = { ...canvas, width: canvas.logicalWidth, height: canvas.logicalHeight }
  // Keys count from the start of the item, so frame 130 of an item from 100 reads key position 30.
  // Preview values are laid over the evaluated transform last and win field by field.
  const itemAt = <Item extends TimelineItem>(item: Item, frame: number) => {
    const expression = expressionContextForFrame(canvas, frame)
    const shown = evaluateItemAtFrame(item, getKeyframes?.(item.id), frame - item.from, fps, expression)
    const preview = canvas.getPreview3D?.(item.id)
    return (preview ? { ...shown, transform: { ...shown.transform, ...preview } } : shown) as Item
  }
  // The resolver is bound to one frame, so each frame gets its own, paired with a session that all
  // poses of that frame share.
  const transformsAt = perFrame((frame) => ({
    resolver: createTransformResolver({
      canvas: authored,
      frame,
      getItem: getItem ?? (() => undefined),
      getItems: canvas.getExpressionItems,
      activeCameraAt: canvas.expressionCameraAt,
      getKeyframes,
      getPreviewTransform: canvas.getPreviewTransform,
      markers: canvas.expressionMarkers,
      compositions: canvas.expressionCompositions,
      evaluationSession: canvas.evaluationSession,
      springs: canvas.springs,
    }),
    session: createTransformSession(),
  }))
  return {
    width: canvas.width,
    height: canvas.height,
    item: (id) => getItem?.(id),
    pose(item, frame): ScenePose {
      const { resolver, session } = transformsAt(frame)
      const { flipHorizontal = false, flipVertical = false } = item.transform ?? {}
      const isIn3D = item.threeD || is3DByType(item)
      const expression = expressionContextForFrame(canvas, frame)
      // False for a flat layer, which leaves `layer3d` out of the pose below; readers then fall
      // back to their default. Depth has no drawn axis of its own, hence the uniform factor for z
      // and anchorZ.
      const layer3d = isIn3D && evaluateLayer3D(item, frame - item.from, expression)
      return {
        world: scaleBox(worldTransformOf(item, resolver, session), scale),
        local: scaleBox(resolver.resolveLocal(item), scale),
        flipX: flipHorizontal,
        flipY: flipVertical,
        ...(layer3d && {
          layer3d: { ...layer3d, z: layer3d.z * scale.uniform, anchorZ: layer3d.anchorZ * scale.uniform },
        }),
        planar: isPlanarItem(item),
        ...(item.transformParent && { binding: scaleBinding(item.transformParent, canvas, scale) }),
      }
    },
    lens(camera, frame) {
      const shown = itemAt(camera, frame)
      // The fallback zoom is derived from the authored width, so it takes the same factor as a
      // zoom set on the camera.
      return {
        zoom: (shown.camera.zoom ?? defaultZoom(canvas.logicalWidth)) * scale.x,
        pointOfInterest: scalePoint(cameraPlaceAndAim(shown).pointOfInterest, scale),
      }
    },
    light(light, frame) {
      const shown = itemAt(light, frame)
      return {
        options: scaleLight(shown.light, scale.uniform),
        pointOfInterest: scalePoint(cameraPlaceAndAim(shown).pointOfInterest, scale),
      }
    },
    depthOfField(camera, frame, zoom) {
      // The zoom arrives in surface px while the camera's settings are authored, so it is divided
      // first and the distances are multiplied back. At a scale of 0.5, a zoom of 500 goes in as
      // 1000 and a focus distance of 800 comes out as 400.
      const settings = normalizeDepthOfField(itemAt(camera, frame).camera, zoom / scale.x)
      return {
        ...settings,
        focusDistance: settings.focusDistance * scale.x,
        aperture: settings.aperture * scale.x,
      }
    },
  }
}

/**
 * Keeps one value for each distinct frame number, fractions included, as long as the returned
 * function lives. Values must be truthy, since a falsy one would be made again on each call.
 */
function perFrame<Value>(make: (frame: number) => Value): (frame: number) => Value {
  const made = new Map<number, Value>()
  return (frame) => {
    const known = made.get(frame)
    if (known) return known
    const value = make(frame)
    made.set(frame, value)
    return value
  }
}
