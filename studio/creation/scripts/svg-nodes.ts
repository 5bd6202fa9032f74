import type { SceneLayer } from '@/executor/records'
import { type DraftEntry, entriesOfDrafts, shapeFieldsOf } from '@/render/shapes/converted-layers'
import { outlineStroke } from '@/render/shapes/stroke-to-fill'
import { parseSvgDocument, type SvgDocument } from '@/storage/intake/svg-document'
import { convertShapeToLayers } from '@/storage/intake/svg-layers'
import type { PlanIssue } from '../records'
import { extrusionOf, type PlacedBase } from './node-items'
import type { NodeOf, PlanNode } from './plan-schema'

type SvgNode = NodeOf<'svg'>

/** Pixels by which a part of a solid drawing stands out from the one below. */
const STEP_OUT = 0.5

/** The drawings of the svg nodes, by node. */
export function readDrawings(nodes: readonly PlanNode[]): {
  drawings: Map<string, SvgDocument>
  /** What is missing of each, in words. */
  leftOut: string[]
  issues: PlanIssue[]
} {
  const drawings = new Map<string, SvgDocument>()
  const issues = nodes.flatMap((node, at): PlanIssue[] => {
    if (node.kind !== 'svg') return []
    const refuse = (message: string) => [
      { pointer: `/nodes/${at}/source`, message: `“${node.id}”: ${message}` },
    ]
    try {
      const drawing = parseSvgDocument(node.source, undefined, { allGroups: true })
      drawings.set(node.id, drawing)
      return drawing.shapes.length > 0 ? [] : refuse('This SVG draws no shapes.')
    } catch (error) {
      return refuse((error as Error).message)
    }
  })
  const leftOut = [...drawings].flatMap(([node, { skipped }]) =>
    skipped.length === 0
      ? []
      : `“${node}”: svg() leaves out ${skipped.join(', ')}.${skipped.includes('text') ? ' Write its words with text() on top.' : ''}`,
  )
  return { drawings, leftOut, issues }
}

/** A drawing keeps its proportions where the script gives only one side. */
export function sizeOfDrawing({ width, height }: SvgNode, drawing: SvgDocument) {
  const ratio = drawing.width / drawing.height
  return {
    width: width ?? (height === undefined ? drawing.width : height * ratio),
    height: height ?? (width === undefined ? drawing.height : width / ratio),
  }
}

/** Solids are lit one by one; a flat drawing fades and blends as one picture. */
export function buildDrawingItem(node: SvgNode, base: PlacedBase): SceneLayer['item'] {
  return {
    ...base,
    type: 'controller',
    controllerKind: 'group',
    label: labelOf(node),
    groupStyle: node.extrude ? {} : { compositeAsOne: true },
    transform: { ...base.transform, aspectRatioLocked: false },
  }
}

/** The groups and parts of the drawing in the middle of its box, each after the groups that it lies in. */
export function buildDrawingLayers(
  node: SvgNode,
  drawing: SvgDocument,
  base: PlacedBase,
  itemIdFor: (node: string) => string,
): SceneLayer[] {
  const scale = Math.min(base.transform.width / drawing.width, base.transform.height / drawing.height)
  const groupNames = new Map<string, string>()
  let parts = 0
  const drafts = drawing.shapes.flatMap((shape, index) => convertShapeToLayers(shape, index, outlineStroke))
  return entriesOfDrafts(drafts).map((entry): SceneLayer => {
    const { bounds, opacity, parentKey, source } = entry
    const parent = groupNames.get(parentKey ?? '') ?? node.id
    const placed = (name: string, label: string) => ({
      id: itemIdFor(name),
      trackId: '',
      from: base.from,
      durationInFrames: base.durationInFrames,
      label,
      transform: {
        x: base.transform.x + (bounds.x + bounds.width / 2 - drawing.width / 2) * scale,
        y: base.transform.y + (bounds.y + bounds.height / 2 - drawing.height / 2) * scale,
        width: bounds.width * scale,
        height: bounds.height * scale,
        rotation: 0,
        opacity,
      },
    })
    if ('group' in source) {
      const { key, label, blendMode } = source.group
      const name = `${node.id}.g${groupNames.size + 1}`
      groupNames.set(key, name)
      const item = placed(name, label || `${labelOf(node)} group ${groupNames.size}`)
      const isWhole = !node.extrude && (opacity < 1 || blendMode !== undefined)
      return {
        node: name,
        parent,
        item: {
          ...item,
          type: 'controller',
          controllerKind: 'group',
          groupStyle: isWhole ? { compositeAsOne: true } : {},
          transform: { ...item.transform, aspectRatioLocked: false },
          ...(blendMode && { blendMode }),
          // A flat group would keep its solids from turning with the logo.
          ...(node.extrude && { threeD: true }),
        },
      }
    }
    const name = `${node.id}.${++parts}`
    const item = placed(name, source.draft.label || `${labelOf(node)} part ${parts}`)
    return { node: name, parent, ...partOf(node, item, { ...entry, source }, scale, parts - 1) }
  })
}

function partOf(
  node: SvgNode,
  base: PlacedBase,
  { bounds, source }: DraftEntry & { source: { draft: Parameters<typeof shapeFieldsOf>[0] } },
  scale: number,
  partsBelow: number,
): Pick<SceneLayer, 'item' | 'inParentPlane'> {
  const { draft } = source
  const item: SceneLayer['item'] = {
    ...base,
    type: 'shape',
    fillColor: '#000000',
    ...shapeFieldsOf(draft, bounds, scale),
    ...(draft.blendMode && { blendMode: draft.blendMode }),
  }
  if (!node.extrude) return { item }
  const { extrude, material } = node
  const extrusion = extrusionOf(extrude)
  const solid = {
    ...item,
    // Solids that end in one plane would flicker through each other: what is painted later stands out, front and back.
    ...(partsBelow > 0 && { transform: { ...item.transform, z: -partsBelow * STEP_OUT } }),
    extrusion: extrusion && { ...extrusion, depth: extrusion.depth + 2 * partsBelow * STEP_OUT },
    threeD: true,
    ...(material && { material }),
  }
  return { item: solid as SceneLayer['item'], inParentPlane: true }
}

function labelOf({ name = 'SVG' }: SvgNode): string {
  return name
}
