/*
 * Turns plan nodes into timeline items: shapes, groups, images, videos, models and primitives.
 * Each builder spreads a placed base first and then adds its own fields, so later spreads override
 * the base, the transform included. Optional fields are mostly added by conditional spreads, which
 * keeps a setting the node doesn't give out of the item. Two further helpers work on finished
 * data: one lifts an item into 3D, the other separates a transform into its laid-out box and its
 * turn.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { Size } from '@/base/geometry'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import type { NewItemBase } from '@/document/core/new-items'
import { normalizeModelItem } from '@/document/load/feature-fields'
import type {
  Crop,
  Extrusion,
  GroupStyle,
  ItemTransform,
  ModelItem,
  ModelOptions,
  PathVertex,
  Placed,
  PrimitiveSource,
  ShapeItem,
  ShapeStyle,
} from '@/document/records'
import { normalizeExtrusion } from '@/document/records/scene-3d'
import { fitModelInBox, PRIMITIVE_LABELS, primitiveDepth } from '@/document/values/model-box'
import type { NodeOf, PlanNode } from './plan-schema'
import type { ScriptAsset } from './script-assets'

export type PlacedBase = NewItemBase & { transform: ItemTransform }
/**
 * Corners run clockwise from the top left: top left, top right, bottom right, bottom left, as
 * cornersOf reads them.
 */
type Radii = [number, number, number, number]

const DEFAULT_STROKE_WIDTH = 2
const SHAPE_COLOR = '#3b82f6'

export function buildShapeItem(node: NodeOf<'shape'>, base: PlacedBase): Placed<ShapeItem> {
  const { shape, points, radius, innerRadius, direction, closed } = node
  const radii = fourOf(radius)
  // Four equal corners collapse into one cornerRadius: 8 gives cornerRadius 8, while [8, 8, 0, 0]
  // gives four separate corner fields. Only rectangles use either.
  const isRound = radii.every((corner) => corner === radii[0])
  // The points field has two meanings: a number is the count for a star or polygon, a list holds
  // the vertices of a path. The wrong form for a shape falls back to the default count or to no
  // vertices.
  const count = typeof points === 'number' ? points : undefined
  return {
    ...base,
    type: 'shape',
    shapeType: shape,
    label: node.name ?? capitalized(shape),
    ...paintOf(node),
    ...(shape === 'rectangle' && (isRound ? { cornerRadius: radii[0] } : cornersOf(radii))),
    ...(shape === 'triangle' && { direction: direction ?? 'up' }),
    ...(shape === 'star' && { points: count ?? 5, innerRadius: innerRadius ?? 0.5 }),
    ...(shape === 'polygon' && { points: count ?? 6 }),
    ...(shape === 'path' && {
      pathVertices: (typeof points === 'object' ? points : []).map(cornerVertex),
      pathClosed: closed ?? true,
    }),
  }
}

export function cornerVertex(position: readonly [number, number]): PathVertex {
  return { position: [...position], inHandle: [0, 0], outHandle: [0, 0], tangentMode: 'corner' }
}

export function buildGroupItem(node: NodeOf<'group'>, base: PlacedBase): Placed {
  const { fill, stroke, strokeWidth, radius, padding, clip, asOne, styles, effects, layout, absolute } = node
  const { gap, align, justify, columns } = node
  // Two or more children stack in a column by default; a lone child gets a layout only when one is
  // named. Both absolute and “overlay” switch stacking off, whatever the number of children.
  const stacks = !absolute && layout !== 'overlay' && (layout !== undefined || node.children.length > 1)
  // Radius, padding and gap are compared with undefined so that an explicit 0 is kept. Styles or
  // at least one effect switch on compositeAsOne even when asOne is not set. A strokeWidth without
  // a stroke is dropped.
  const groupStyle: GroupStyle = {
    ...(fill && { fillColor: fill }),
    ...(stroke && { strokeColor: stroke, strokeWidth: strokeWidth ?? DEFAULT_STROKE_WIDTH }),
    ...(radius !== undefined && { cornerRadii: fourOf(radius) }),
    ...(padding !== undefined && { padding: fourOf(padding) }),
    ...(clip && { clipContent: true }),
    ...((asOne || styles || effects?.length) && { compositeAsOne: true }),
    ...(stacks && {
      layout: {
        direction: layout ?? 'column',
        ...(gap !== undefined && { gap }),
        ...(align && { align }),
        ...(justify && { justify }),
        ...(columns && { columns }),
      },
    }),
  }
  return {
    ...base,
    type: 'controller',
    controllerKind: 'group',
    label: node.name ?? 'Group',
    groupStyle,
    transform: { ...base.transform, aspectRatioLocked: false },
  }
}

/** Its address is found when the scene is opened. */
export function buildMediaItem(
  node: NodeOf<'image' | 'video'>,
  asset: ScriptAsset,
  base: PlacedBase,
  fps: number,
): Placed {
  const { width: sourceWidth, height: sourceHeight } = asset
  // For “cover” the spread of coverBox must follow base, because it replaces the transform with
  // the enlarged one and may add a crop.
  const picture = {
    ...base,
    ...(node.fit === 'cover' && coverBox(base.transform, asset)),
    mediaId: node.asset,
    src: '',
    sourceWidth,
    sourceHeight,
    label: node.name ?? (node.kind === 'image' ? 'Image' : 'Video'),
  }
  if (node.kind === 'image') return { ...picture, type: 'image', sourceStart: 0 }
  // A source rate of 0 would make every source frame number below meaningless, so the timeline's
  // rate stands in for it.
  const sourceFps = asset.fps > 0 ? asset.fps : fps
  const sourceStart = secondsToFrames(node.start ?? 0, sourceFps)
  // The source range is counted in source frames, not timeline frames. An item of 60 frames at 30
  // fps with a 24 fps source spans 60 × 24 / 30 = 48, so a sourceStart of 48 gives a sourceEnd of
  // 96.
  return {
    ...picture,
    type: 'video',
    sourceFps,
    sourceStart,
    sourceEnd: sourceStart + Math.round((base.durationInFrames * sourceFps) / fps),
    sourceDuration: lengthInFrames(asset.durationSeconds, sourceFps),
    trimStart: 0,
    trimEnd: 0,
    speed: 1,
    embeddedAudioMuted: true,
  }
}

export function buildModelItem(
  node: NodeOf<'model'>,
  { model }: ScriptAsset,
  base: PlacedBase,
  fps: number,
): Placed {
  const { asset: mediaId, pivot, clip, loop, speed = 1 } = node
  // The caller must pass an asset that has model data; the assertion does not check it.
  const { animations, bounds } = model!
  const options: ModelOptions = { ...(pivot && { pivot }), ...(clip && { clip }), ...(loop && { loop }) }
  // Source fields are added only for a model with animations. At speed 2, an item of 90 frames
  // uses 180 source frames. The fitted values are spread last, so they win over the laid-out box.
  return {
    ...base,
    type: 'model',
    threeD: true,
    mediaId,
    src: '',
    label: node.name ?? 'Model',
    source: { kind: 'gltf', mediaId },
    ...(Object.keys(options).length > 0 && { model: options }),
    ...(animations.length > 0 && {
      sourceStart: 0,
      sourceEnd: Math.round(base.durationInFrames * speed),
      sourceFps: fps,
      ...(speed !== 1 && { speed }),
    }),
    transform: { ...base.transform, ...fitModelInBox(bounds, base.transform, pivot) },
  }
}

export function buildPrimitiveItem(node: NodeOf<'primitive'>, base: PlacedBase): Placed {
  const { shape, cornerRadius, segments, topRadius, tube, depth } = node
  const { color, metalness, roughness, emissive, emissiveIntensity, doubleSided, textureAssetId } = node
  const source: PrimitiveSource = {
    kind: 'primitive',
    shape,
    ...withoutGaps({ cornerRadius, segments, topRadius, tube }),
  }
  const surface = withoutGaps({
    color,
    metalness,
    roughness,
    emissive,
    emissiveIntensity,
    doubleSided,
    textureMediaId: textureAssetId,
  })
  const { width, height } = base.transform
  // The default depth is worked out from a square on the shorter edge: a 300 by 200 box asks for
  // the depth of a 200 by 200 one. A depth given on the node wins, 0 included.
  const side = Math.min(width, height)
  const item: Placed<ModelItem> = {
    ...base,
    type: 'model',
    threeD: true,
    source,
    label: node.name ?? PRIMITIVE_LABELS[shape],
    ...(Object.keys(surface).length > 0 && { model: { surface } }),
    transform: { ...base.transform, depth: depth ?? primitiveDepth(source, { width: side, height: side }) },
  }
  // If normalizing yields nothing, the item goes out as built.
  return normalizeModelItem(item) ?? item
}

/**
 * The transform keys that splitTurn moves to the turn; a key not listed here stays with the box.
 */
const TURNS: readonly (keyof ItemTransform)[] = [
  ...(['rotation', 'layerScale', 'z'] as const),
  ...(['rotationX', 'rotationY', 'orientationX', 'orientationY', 'orientationZ'] as const),
]

/** The box as it was laid out, and what turns, sizes and moves it in depth from there. */
export function splitTurn(transform: ItemTransform): { box: ItemTransform; turn: Partial<ItemTransform> } {
  const entries = Object.entries(transform)
  const isTurn = ([key]: [string, unknown]) => TURNS.includes(key as keyof ItemTransform)
  const box = Object.fromEntries(entries.filter((entry) => !isTurn(entry))) as ItemTransform
  // The box gets an explicit rotation of 0, so writing it over a turned item straightens it. For
  // example, { x: 10, rotation: 30, z: 5 } gives the box { x: 10, rotation: 0 } and the turn {
  // rotation: 30, z: 5 }.
  return { box: { ...box, rotation: 0 }, turn: Object.fromEntries(entries.filter(isTurn)) }
}

/** A layer turns 3D with its first place, turn or material in depth; `threeD: false` keeps it flat. */
export function lift3d<Item extends Placed>(item: Item, node: PlanNode): Item {
  if (node.threeD === false) return item
  const { z, rotationX, rotationY, orientation, anchorZ, material } = node
  const [orientationX, orientationY, orientationZ] = orientation ?? []
  const depth = withoutGaps({ z, rotationX, rotationY, orientationX, orientationY, orientationZ, anchorZ })
  // Setting threeD to true lifts the layer even with no depth value or material; leaving it unset
  // needs one of them.
  if (!node.threeD && !material && Object.keys(depth).length === 0) return item
  return {
    ...item,
    ...(material && { material }),
    threeD: true,
    transform: { ...item.transform, ...depth },
  }
}

export function extrusionOf(extrude: NonNullable<NodeOf<'text'>['extrude']>): Extrusion | undefined {
  // A bare number is the depth. In an object the 0 comes first, so it holds only when the object
  // has no depth key of its own.
  return normalizeExtrusion(typeof extrude === 'number' ? { depth: extrude } : { depth: 0, ...extrude })
}

/**
 * A missing value means four zeros, and a list is copied so the item doesn't share the plan's
 * array. The cast does not check the length: a list must already have four entries.
 */
function fourOf(value: number | readonly number[] = 0): Radii {
  return typeof value === 'number' ? [value, value, value, value] : ([...value] as Radii)
}

function cornersOf([topLeft, topRight, bottomRight, bottomLeft]: Radii): Partial<ShapeItem> {
  return {
    cornerTopLeft: topLeft,
    cornerTopRight: topRight,
    cornerBottomRight: bottomRight,
    cornerBottomLeft: bottomLeft,
  }
}

/** A shape with an outline alone has no fill; one with neither is blue, as from the shelf. */
function paintOf({ fill, stroke, strokeWidth, cap, dash }: NodeOf<'shape'>): ShapeStyle {
  // An undefined fill depends on the stroke, while null switches the fill off even without one. A
  // gradient counts as filled: it gets SHAPE_COLOR as its fillColor besides the gradient fields.
  const filled = fill === undefined ? !stroke : fill !== null
  const [strokeDash, strokeGap] = dash ?? []
  return {
    ...(filled ? { fillColor: typeof fill === 'string' ? fill : SHAPE_COLOR } : { fillEnabled: false }),
    ...(fill && typeof fill === 'object' && gradientOf(fill)),
    ...(stroke
      ? { strokeEnabled: true, strokeColor: stroke, strokeWidth: strokeWidth ?? DEFAULT_STROKE_WIDTH }
      : { strokeWidth: 0 }),
    ...(cap && { strokeLineCap: cap }),
    ...withoutGaps({ strokeDash, strokeGap }),
  }
}

function gradientOf({
  type,
  stops,
  angle,
}: Extract<NodeOf<'shape'>['fill'], { stops: unknown }>): ShapeStyle {
  // Plain colours are spaced evenly in percent, so three land at 0, 50 and 100. Stops given as
  // objects keep their own positions.
  return {
    fillType: type,
    gradientStops: stops.map((stop, at) =>
      typeof stop === 'string' ? { position: (100 * at) / (stops.length - 1), color: stop } : stop,
    ),
    ...(angle !== undefined && { gradientAngle: angle }),
  }
}

/** The whole picture around the box, cut to it. */
function coverBox(transform: ItemTransform, source: Size): { transform: ItemTransform; crop?: Crop } {
  // The larger ratio fills the box on both axes. A 200 by 100 picture in a 100 by 100 box has
  // scale max(0.5, 1) = 1 and stays 200 by 100; across is (1 - 100 / 200) / 2 = 0.25, so a quarter
  // is cropped from each side and nothing from top or bottom. Crops are fractions of the enlarged
  // picture, and equal proportions give none.
  const scale = Math.max(transform.width / source.width, transform.height / source.height)
  const [width, height] = [source.width * scale, source.height * scale]
  const across = (1 - transform.width / width) / 2
  const down = (1 - transform.height / height) / 2
  const crop = { left: across, right: across, top: down, bottom: down }
  return { transform: { ...transform, width, height }, ...((across > 0 || down > 0) && { crop }) }
}
