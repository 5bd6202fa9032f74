/*
 * Builds the timeline layers of a scene from its plan, using boxes, timings, assets and drawings
 * that were worked out beforehand. Each node gets a base with its time and place, then an item for
 * its kind, then the fields that all kinds share. Groups are walked from the top down, so a holder
 * comes before what it holds; cameras and lights follow after all the nodes. Ids come from
 * itemIdFor, which must give the same id each time it is asked about a node, as a matte may name a
 * layer that is not built yet.
 */
import type { Rect } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { entryWhere } from '@/base/list-entries'
import { makeLightItem } from '@/document/core/new-items'
import type { Constraints, EffectEntry, ItemTransform, Placed } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { mergeLayerStyles } from '@/executor/edits/finishing/layer-style-patch'
import type { SceneComposition, SceneLayer } from '@/executor/records'
import { transformOfBox } from '@/render/layers/layer-placement'
import { makeCameraItem } from '@/scene3d/commands/cameras'
import type { SvgDocument } from '@/storage/intake/svg-document'
import type { CompileContext } from './compile-context'
import { effectNameOf } from './node-effects'
import {
  buildGroupItem,
  buildMediaItem,
  buildModelItem,
  buildPrimitiveItem,
  buildShapeItem,
  extrusionOf,
  lift3d,
  type PlacedBase,
} from './node-items'
import { containersOf } from './plan-references'
import type { PlaceName, PlanCamera, PlanLight, PlanNode, ScenePlan } from './plan-schema'
import { type NodeTiming, spanOf } from './scene-timing'
import type { ScriptAsset } from './script-assets'
import { buildDrawingItem, buildDrawingLayers } from './svg-nodes'
import { buildScriptTextItem } from './text-nodes'

/**
 * Results of earlier steps, keyed by node id except for the compositions, which carry their node.
 * Every node needs a box and a timing here, or its lookup has nothing to find.
 */
export interface SceneParts {
  boxes: ReadonlyMap<string, Rect>
  /** Of the texts, as they wrap. */
  lines: ReadonlyMap<string, string[]>
  timings: ReadonlyMap<string, NodeTiming>
  assets: ReadonlyMap<string, ScriptAsset>
  compositions: readonly SceneComposition[]
  /** Of the svg nodes. */
  drawings: ReadonlyMap<string, SvgDocument>
}

/** The layers of a scene from the back to the front, each before those that it holds. */
export function buildScriptItems(
  plan: ScenePlan,
  parts: SceneParts,
  context: CompileContext,
  itemIdFor: (node: string) => string,
): SceneLayer[] {
  const nodeById = new Map(plan.nodes.map((node) => [node.id, node]))
  // Nodes that sit in a container. They are skipped at the top level below, because their group
  // builds them; otherwise they would appear twice.
  const held = containersOf(plan.nodes)
  const build = (node: PlanNode, around: Surroundings): SceneLayer[] => {
    // A node without a role takes the one of the group around it, so a role on a group reaches
    // everything inside.
    const own = { ...around, anchor: node.anchor ?? around.anchor, role: node.role ?? around.role }
    const layers = [layerOf(node, own, parts, context, itemIdFor)]
    if (node.kind === 'svg') {
      // A drawing yields one layer for the node and further ones for its parts, so its parsed
      // document must be among the drawings.
      const drawing = lookUp(parts.drawings, node.id)
      layers.push(...buildDrawingLayers(node, drawing, placedBaseOf(node, parts, context), itemIdFor))
    }
    // Marks all the layers of the node, the parts of a drawing included.
    if (own.role) for (const layer of layers) layer.item = { ...layer.item, ui: true }
    if (node.kind !== 'group') return layers
    const inside = { ...own, parent: node.id }
    // The group's layer comes first and its children follow in their listed order, each with its
    // own descendants right behind it.
    return [...layers, ...node.children.flatMap((id) => build(lookUp(nodeById, id), inside))]
  }
  const topLevel = plan.nodes.filter(({ id }) => !held.has(id))
  // A top-level node that lies over another gets that node as its parent, although no group holds
  // it.
  return [
    ...topLevel.flatMap((node) => build(node, { parent: node.over?.node })),
    ...plan.cameras.map((camera) => cameraLayer(camera, context, itemIdFor)),
    ...plan.lights.map((light) => lightLayer(light, context, itemIdFor)),
  ]
}

interface Surroundings {
  parent?: string
  anchor?: PlanNode['anchor']
  role?: PlanNode['role']
}

function layerOf(
  node: PlanNode,
  { parent, anchor }: Surroundings,
  parts: SceneParts,
  context: CompileContext,
  itemIdFor: (node: string) => string,
): SceneLayer {
  // The real id replaces the blank one from placedBaseOf. That base is also used for the parts of
  // a drawing, which get their ids through itemIdFor.
  const base = { ...placedBaseOf(node, parts, context), id: itemIdFor(node.id) }
  const made = itemOf(node, base, parts, context)
  const item = withCommonFields(made, node, itemIdFor)
  const isGuide = 'guide' in node && node.guide
  const lines = parts.lines.get(node.id)
  // Only a layer without a parent is pinned to the canvas. Inside a group, or over another node,
  // it goes without constraints.
  return {
    node: node.id,
    item: anchor && !parent ? { ...item, constraints: constraintsOf(anchor) } : item,
    ...(parent && { parent }),
    ...(isGuide && { guide: true }),
    ...(node.kind === 'text' && lines && { drawnText: lines.join('\n') }),
  }
}

function placedBaseOf(
  node: PlanNode,
  { boxes, timings }: SceneParts,
  { canvas }: CompileContext,
): PlacedBase {
  // The time and the box were settled earlier; this only turns the box into a transform for the
  // canvas.
  const { from, durationInFrames } = lookUp(timings, node.id)
  return {
    id: '',
    trackId: '',
    from,
    durationInFrames,
    label: node.name ?? '',
    transform: transformOfBox(lookUp(boxes, node.id), canvas),
  }
}

function itemOf(
  node: PlanNode,
  base: PlacedBase,
  { assets, compositions }: SceneParts,
  { canvas }: CompileContext,
): Placed {
  switch (node.kind) {
    case 'text':
      return buildScriptTextItem(node, base, canvas.fps)
    case 'shape':
      return buildShapeItem(node, base)
    case 'group':
      return buildGroupItem(node, base)
    case 'svg':
      return buildDrawingItem(node, base)
    case 'primitive':
      return buildPrimitiveItem(node, base)
    case 'model':
      return buildModelItem(node, lookUp(assets, node.id), base, canvas.fps)
    case 'precomp':
      return precompItem(
        entryWhere(compositions, (composition) => composition.node === node.id),
        base,
      )
    // Every kind not named above is treated as media, so a new kind that has no asset needs a case
    // of its own.
    default:
      return buildMediaItem(node, lookUp(assets, node.id), base, canvas.fps)
  }
}

function precompItem(
  { compositionId, name, width, height, durationInFrames, fps }: SceneComposition,
  base: PlacedBase,
): Placed {
  // Here sourceEnd is what the layer shows and sourceDuration is the full length of the
  // composition. With 90 of 105 frames shown, the other 15 are what a transition can play past the
  // cut. The composition's name replaces the label from the base.
  return {
    ...base,
    type: 'composition',
    compositionId,
    compositionWidth: width,
    compositionHeight: height,
    label: name,
    sourceStart: 0,
    sourceEnd: base.durationInFrames,
    sourceDuration: durationInFrames,
    sourceFps: fps,
    trimStart: 0,
    trimEnd: 0,
    speed: 1,
  }
}

function withCommonFields(item: Placed, node: PlanNode, itemIdFor: (node: string) => string): Placed {
  const { rotation, scale, opacity, anchorPoint, motionBlur, effects, matte, styles } = node
  // Only images and videos take their radius from here, and only when it is a plain number.
  const cornerRadius =
    'radius' in node && (node.kind === 'image' || node.kind === 'video') ? node.radius : undefined
  const layerStyles = styles && mergeLayerStyles(undefined, styles)
  // A field is written only when the node gives it, so whatever the builder set stays otherwise.
  // Comparing with undefined matters for opacity and rotation, where 0 is a real value. A scale of
  // 1 changes nothing and is left out.
  const common = {
    ...item,
    transform: {
      ...item.transform,
      ...(rotation !== undefined && { rotation }),
      ...(opacity !== undefined && { opacity }),
      ...(scale !== undefined && scale !== 1 && { layerScale: scale }),
      ...(anchorPoint && anchorOf(anchorPoint, item.transform)),
      ...(typeof cornerRadius === 'number' && { cornerRadius }),
    },
    ...(motionBlur !== undefined && { motionBlur }),
    ...(effects?.length && { effects: effects.map(effectEntryOf) }),
    ...(matte && { trackMatte: { itemId: itemIdFor(matte.node), mode: matte.mode } }),
    ...(layerStyles && { layerStyles }),
    ...('extrude' in node && node.extrude && { threeD: true }),
    // Of a drawing, each part is a solid of its own.
    ...('extrude' in node && node.extrude && node.kind !== 'svg' && { extrusion: extrusionOf(node.extrude) }),
  } as Placed
  // Comes last, so that it receives the item with all the shared fields in place.
  return lift3d(common, node)
}

function effectEntryOf(effect: NonNullable<PlanNode['effects']>[number], at: number): EffectEntry {
  const { type, params } = effect
  // The place in the list goes into the naming of the effect, and parameters the node leaves out
  // are completed for its type.
  return {
    id: effectNameOf(effect, at),
    enabled: true,
    effect: { type: 'gpu-effect', gpuEffectType: type, params: completeEffectParams(type, params) },
  }
}

function anchorOf(point: NonNullable<PlanNode['anchorPoint']>, { width = 0, height = 0 }: ItemTransform) {
  // A pair is taken as it stands, measured like the layer's width and height. A named place is
  // worked out from the size: “bottom-right” on 400 by 200 gives 400 and 200. A layer without a
  // size gets 0 for both.
  if (typeof point !== 'string') return { anchorX: point[0], anchorY: point[1] }
  const { horizontal, vertical } = constraintsOf(point)
  return {
    anchorX: { left: 0, center: width / 2, right: width }[horizontal],
    anchorY: { top: 0, center: height / 2, bottom: height }[vertical],
  }
}

function constraintsOf(place: PlaceName) {
  // A direction that the name does not mention falls to the centre, so “top-left” gives left and
  // top, while “center” gives the centre both ways.
  const words = place.split('-')
  return {
    horizontal: words.includes('left') ? 'left' : words.includes('right') ? 'right' : 'center',
    vertical: words.includes('top') ? 'top' : words.includes('bottom') ? 'bottom' : 'center',
  } as const satisfies Constraints
}

function baseOf(
  entry: PlanCamera | PlanLight,
  label: string,
  { canvas, durationFrames }: CompileContext,
  itemIdFor: (node: string) => string,
) {
  // A camera or light without times of its own spans the whole scene. The length is the difference
  // of the ends: from 30 to 90 makes 60 frames.
  const { from, end } = spanOf(entry, { from: 0, end: durationFrames }, canvas.fps)
  const name = entry.name ?? label
  return { id: itemIdFor(entry.id), trackId: '', from, durationInFrames: end - from, label: name }
}

function cameraLayer(
  camera: PlanCamera,
  context: CompileContext,
  itemIdFor: (node: string) => string,
): SceneLayer {
  // Name, start and duration are taken out because baseOf has already used them; what remains goes
  // to the camera as its options, with cameraType passed on as kind.
  const { id, name: _name, at: _at, duration: _duration, cameraType, ...lens } = camera
  const base = baseOf(camera, 'Camera', context, itemIdFor)
  const options = { ...lens, ...(cameraType && { kind: cameraType }) }
  return { node: id, item: makeCameraItem(base, options, context.canvas) }
}

function lightLayer(
  light: PlanLight,
  context: CompileContext,
  itemIdFor: (node: string) => string,
): SceneLayer {
  // Split as for cameras, so only the light's own settings reach makeLightItem.
  const { id, name: _name, at: _at, duration: _duration, ...settings } = light
  const base = baseOf(light, 'Light', context, itemIdFor)
  return { node: id, item: makeLightItem(base, settings, context.canvas) }
}
