import { IDENTITY, linearPart, pivotOf } from '@/animation/values/box-matrix'
import { bindTransformParent } from '@/animation/values/parents'
import { cleanPathVertices, movePath } from '@/animation/values/shape-paths'
import { formatHexColor, parseHexColor } from '@/base/color'
import { freeName } from '@/base/free-name'
import type { Point, Rect, Size } from '@/base/geometry'
import { newId } from '@/base/ids'
import { createTrack } from '@/document/core/tracks'
import type {
  ControllerItem,
  ItemTransform,
  ShapeDraft,
  ShapeItem,
  ShapePath,
  ShapeStyle,
  TimelineItem,
  Track,
} from '@/document/records'
import { boundsOfPaths, pathGeometryInBox } from '@/document/values/shape-path'

type DraftStyle = ReturnType<ShapeDraft['style']>
type DraftGroup = NonNullable<ShapeDraft['groups']>[number]

/** What becomes a layer, with its box in the space of the drafts. */
export interface DraftEntry {
  bounds: Rect
  opacity: number
  parentKey?: string
  source: { draft: ShapeDraft } | { group: DraftGroup }
}

/** Where the layers go: the item that they come from, as it stands at the frame. */
export interface ConversionPlace {
  item: TimelineItem
  /** The space that the drafts were drawn in. */
  box: Size
  world: ItemTransform
  /** The group that takes the item's place, which may stand elsewhere while text no longer stretches it. */
  root: ItemTransform
}

/** Thinner strokes are stored at this width. */
const THINNEST_STROKE_PX = 1
/** A layer without width or height could not be turned into fractions of its box. */
const SMALLEST_BOX_PX = 0.01
/** A box that is to have the proportions of its gradient grows no more than this. */
const MOST_GROWTH = 8

/** The path and the paints of a shape layer with this box; `scale` leads from the draft's lengths to the layer's. */
export function shapeFieldsOf(
  { paths, style }: ShapeDraft,
  box: Rect,
  scale: number,
): DraftStyle & Pick<ShapeItem, 'shapeType' | 'pathVertices' | 'pathClosed' | 'pathSubpaths'> {
  const { pathVertices = [], pathSubpaths, ...geometry } = pathGeometryInBox(paths, box)
  return {
    ...scaleStyle(style(box), scale),
    ...geometry,
    pathVertices: cleanPathVertices(pathVertices),
    ...(pathSubpaths && {
      pathSubpaths: pathSubpaths.map((path) => ({ ...path, vertices: cleanPathVertices(path.vertices) })),
    }),
  }
}

/** One flat colour, its holes left open. */
export function colorDraft(label: string, color: string, paths: ShapePath[]): ShapeDraft {
  const style: ShapeStyle = {
    fillColor: color,
    fillEnabled: true,
    fillRule: 'evenodd',
    strokeEnabled: false,
    strokeWidth: 0,
  }
  return { label, paths, opacity: 1, style: () => style }
}

/** The draft further right and down. */
export function moveDraft(draft: ShapeDraft, by: Point): ShapeDraft {
  if (by.x === 0 && by.y === 0) return draft
  const paths = draft.paths.map((path) => movePath(path, { ...IDENTITY, e: by.x, f: by.y }))
  return { ...draft, paths, style: (box) => draft.style({ ...box, x: box.x - by.x, y: box.y - by.y }) }
}

/** A layer for each draft and each group around several of them, bottom first, each on a track of its own. */
export function buildConvertedLayers(
  drafts: readonly ShapeDraft[],
  place: ConversionPlace,
  tracks: readonly Track[],
): { layers: TimelineItem[]; tracks: Track[] } {
  const { item, box, world, root } = place
  const entries = entriesOfDrafts(drafts)
  const sourceTrack = tracks.find(({ id }) => id === item.trackId)
  if (!sourceTrack || entries.length === 0) return { layers: [], tracks: [...tracks] }
  const room = makeRoomForTracks(sourceTrack, entries.length, tracks)
  const scale = Math.sqrt((world.width / box.width) * (world.height / box.height))
  const groups = new Map<string, { id: string; transform: ItemTransform }>()
  const names = new Set<string>()
  const nameOf = (label: string) => {
    const name = freeName(label, names, ' ')
    names.add(name)
    return name
  }
  const layers = entries.map(({ bounds, opacity, parentKey, source }, at): TimelineItem => {
    const parent = groups.get(parentKey ?? '') ?? { id: item.id, transform: root }
    const transform = placeConvertedChild(bounds, box, world, opacity)
    const base = {
      id: newId(),
      trackId: room.added[at]!.id,
      from: item.from,
      durationInFrames: item.durationInFrames,
      transform,
      transformParent: bindTransformParent({
        childLocal: transform,
        childWorld: transform,
        parentItemId: parent.id,
        parentWorld: parent.transform,
      }),
    }
    if ('group' in source) {
      const { key, label, blendMode } = source.group
      groups.set(key, { id: base.id, transform })
      const group: ControllerItem = {
        ...base,
        type: 'controller',
        controllerKind: 'group',
        label: nameOf(label),
        groupStyle: { compositeAsOne: true },
        ...(blendMode && { blendMode }),
      }
      return group
    }
    const { draft } = source
    const shape: ShapeItem = {
      ...base,
      type: 'shape',
      label: nameOf(draft.label),
      fillColor: '#000000',
      ...shapeFieldsOf(draft, bounds, scale),
      ...(draft.blendMode && { blendMode: draft.blendMode }),
    }
    return shape
  })
  return { layers, tracks: room.tracks }
}

/** Where a part of the space goes that the parent's box shows; the pivot is the child's centre. */
function placeConvertedChild(bounds: Rect, box: Size, parent: ItemTransform, opacity: number): ItemTransform {
  const { rotation, skew, skewAxis, flipHorizontal, flipVertical } = parent
  const [scaleX, scaleY] = [parent.width / box.width, parent.height / box.height]
  const pivot = pivotOf(parent)
  const fromCentre = {
    x: (bounds.x + bounds.width / 2 - box.width / 2) * scaleX * (flipHorizontal ? -1 : 1),
    y: (bounds.y + bounds.height / 2 - box.height / 2) * scaleY * (flipVertical ? -1 : 1),
  }
  const x = fromCentre.x - (pivot.x - parent.x)
  const y = fromCentre.y - (pivot.y - parent.y)
  const { a, b, c, d } = linearPart(parent)
  const [width, height] = [bounds.width * scaleX, bounds.height * scaleY]
  return {
    x: pivot.x + a * x + c * y,
    y: pivot.y + b * x + d * y,
    width,
    height,
    anchorX: width / 2,
    anchorY: height / 2,
    rotation,
    opacity,
    cornerRadius: 0,
    ...(skew && { skew, skewAxis }),
    ...(flipHorizontal && { flipHorizontal }),
    ...(flipVertical && { flipVertical }),
  }
}

/** New tracks right above the source's own; the first one made lies lowest. */
function makeRoomForTracks(
  source: Track,
  count: number,
  tracks: readonly Track[],
): { tracks: Track[]; added: Track[] } {
  const isMoved = (track: Track) =>
    track.parentTrackId === source.parentTrackId && track.order >= source.order
  const moved = tracks.map((track) => (isMoved(track) ? { ...track, order: track.order + count } : track))
  const added: Track[] = []
  for (let at = 0; at < count; at++) {
    const track = createTrack({
      tracks: [...tracks, ...added],
      kind: 'video',
      order: source.order + count - 1 - at,
    })
    added.push(source.parentTrackId ? { ...track, parentTrackId: source.parentTrackId } : track)
  }
  return { tracks: [...moved, ...added].sort((a, b) => a.order - b.order), added }
}

/** Each group comes before what lies in it. */
export function entriesOfDrafts(drafts: readonly ShapeDraft[]): DraftEntry[] {
  const groupEntries = new Map<string, DraftEntry>()
  return drafts.flatMap((draft) => {
    const bounds = layerBoxOf(draft)
    if (!bounds) return []
    const before: DraftEntry[] = []
    let parentKey: string | undefined
    for (const group of draft.groups ?? []) {
      const known = groupEntries.get(group.key)
      if (known) known.bounds = union(known.bounds, bounds)
      else {
        const entry: DraftEntry = { bounds, opacity: group.opacity, parentKey, source: { group } }
        groupEntries.set(group.key, entry)
        before.push(entry)
      }
      parentKey = group.key
    }
    return [...before, { bounds, opacity: draft.opacity, parentKey, source: { draft } }]
  })
}

/** Around the paths; larger where a gradient asks for the proportions of its own. */
function layerBoxOf({ paths, boxRatio }: ShapeDraft): Rect | null {
  const bounds = boundsOfPaths(paths)
  if (!bounds) return null
  const { x, y } = bounds
  const width = Math.max(SMALLEST_BOX_PX, bounds.width)
  const height = Math.max(SMALLEST_BOX_PX, bounds.height)
  const growth = boxRatio ? boxRatio / (width / height) : 1
  if (growth === 1 || growth > MOST_GROWTH || growth < 1 / MOST_GROWTH) return { x, y, width, height }
  const [wide, high] = [width * Math.max(1, growth), height * Math.max(1, 1 / growth)]
  return { x: x - (wide - width) / 2, y: y - (high - height) / 2, width: wide, height: high }
}

function union(a: Rect, b: Rect): Rect {
  const [x, y] = [Math.min(a.x, b.x), Math.min(a.y, b.y)]
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
  }
}

function scaleStyle(style: DraftStyle, scale: number): DraftStyle {
  const scaled = scale === 1 ? { ...style } : scaleLengths(style, scale)
  const { strokeEnabled, strokeWidth = 0, strokeColor } = scaled
  if (!strokeEnabled || strokeWidth >= THINNEST_STROKE_PX) return scaled
  // A hair of half the width looks like one at half strength.
  const [red, green, blue, alpha] = parseHexColor(strokeColor ?? '') ?? [0, 0, 0, 1]
  return { ...scaled, strokeColor: formatHexColor([red, green, blue, alpha * strokeWidth]), strokeWidth: 1 }
}

function scaleLengths(style: DraftStyle, scale: number): DraftStyle {
  const times = (length: number | undefined) => length && length * scale
  const lengths = (
    [
      'strokeWidth',
      'strokeDash',
      'strokeGap',
      'strokeDash2',
      'strokeGap2',
      'strokeDash3',
      'strokeGap3',
    ] as const
  ).filter((field) => style[field] !== undefined)
  const { extraStrokes, layerStyles, strokeDashOffset } = style
  const shadow = layerStyles?.dropShadow
  return {
    ...style,
    ...Object.fromEntries(lengths.map((field) => [field, times(style[field])])),
    ...(strokeDashOffset && { strokeDashOffset: strokeDashOffset * scale }),
    ...(extraStrokes && {
      extraStrokes: extraStrokes.map((stroke) => ({ ...stroke, width: stroke.width * scale })),
    }),
    ...(shadow && {
      layerStyles: {
        ...layerStyles,
        dropShadow: { ...shadow, size: shadow.size * scale, distance: shadow.distance * scale },
      },
    }),
  }
}
