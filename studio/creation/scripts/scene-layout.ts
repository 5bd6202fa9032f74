/*
 * Works out the box of each node and the line breaks of the texts by handing the plan to the
 * shared `layoutSceneNodes`. That function decides the arrangement and calls back for three
 * things: the size of a text, the size of a picture or model, and the place of a region within a
 * picture. The callbacks look up the plan's own node by id, because they need fields that the
 * layout's nodes don't declare.
 */
import type { Rect, Size } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { layoutSceneNodes } from '@/editing/structure/layouts'
import type { CompileContext } from './compile-context'
import type { PictureRect } from './plan-fields'
import type { NodeOf, PlanNode, ScenePlan } from './plan-schema'
import { isMediaNode, type ScriptAsset } from './script-assets'
import { measureScriptText, shownTexts } from './text-nodes'

/** The boxes of all nodes, in canvas pixels from the top left, and the lines of the texts. */
export function scriptLayout(
  plan: ScenePlan,
  assets: ReadonlyMap<string, ScriptAsset>,
  { canvas, safe, measurer }: CompileContext,
): { boxes: Map<string, Rect>; lines: Map<string, string[]> } {
  const shown = shownTexts(plan.animations)
  const nodeById = new Map(plan.nodes.map((node) => [node.id, node]))
  return layoutSceneNodes(
    plan.nodes.map(withPlaceOfRegion),
    { canvas, safe },
    {
      text: (node, width) =>
        measureScriptText(
          nodeById.get(node.id) as NodeOf<'text'>,
          width,
          measurer,
          safe.height,
          shown.get(node.id),
        ),
      media: (node, box) => mediaSize(lookUp(nodeById, node.id), lookUp(assets, node.id), box),
      region(box, region) {
        // This is the node's whole `over` value, which `withPlaceOfRegion` tucked under `rect`;
        // hence the cast.
        const { node, rect } = region as { node: string; rect: PictureRect }
        const picture = lookUp(nodeById, node)
        return pictureRegion(box, rect, lookUp(assets, node), 'fit' in picture && picture.fit === 'cover')
      },
    },
  )
}

/** A part of the picture, given in its own pixels, where the box shows it. */
export function pictureRegion(
  box: Rect,
  [left, top, width, height]: PictureRect,
  picture: Size,
  covers: boolean,
): Rect {
  // A picture of 1000 by 500 in a box of 400 by 400 is scaled by 0.4 when it has to fit and by 0.8
  // when it covers. Offsets are taken from the middle, as the picture is centred in its box.
  const scales = [box.width / picture.width, box.height / picture.height] as const
  const scale = covers ? Math.max(...scales) : Math.min(...scales)
  return {
    x: box.x + box.width / 2 + (left - picture.width / 2) * scale,
    y: box.y + box.height / 2 + (top - picture.height / 2) * scale,
    width: width * scale,
    height: height * scale,
  }
}

/** The layout tells a region by what it is given here. */
function withPlaceOfRegion(
  node: PlanNode,
): Omit<PlanNode, 'over'> & { over?: { node: string; rect: unknown } } {
  return node.over ? { ...node, over: { node: node.over.node, rect: node.over } } : node
}

/** A picture keeps its shape; it is never larger than its pixels unless the script gives it a size. */
function mediaSize(node: PlanNode, asset: ScriptAsset, box: Size): Size {
  const { width, height } = node
  // With both sides given, the picture is fitted into that box or covers it. Models go on, since
  // their shape comes from their bounds.
  if (!isMediaNode(node) || (width !== undefined && height !== undefined && node.kind !== 'model')) {
    return fittedSize(node, asset, box)
  }
  if (asset.model) {
    const { min, max } = asset.model.bounds
    // The tiny minimum keeps a flat model from dividing by zero.
    const extent = { width: Math.max(1e-6, max[0] - min[0]), height: Math.max(1e-6, max[1] - min[1]) }
    // A model without a size is fitted into a square half as high as the box.
    const side = width === undefined && height === undefined ? box.height / 2 : undefined
    const wanted = side ? { width: side, height: side } : box
    return containedSize(extent, wanted)
  }
  if (width !== undefined) return { width, height: (width * asset.height) / asset.width }
  if (height !== undefined) return { width: (height * asset.width) / asset.height, height }
  const contained = containedSize(asset, box)
  // A picture of 300 by 200 in a box 1000 wide stays 300 by 200.
  return contained.width > asset.width ? { width: asset.width, height: asset.height } : contained
}

function fittedSize(node: PlanNode, asset: Size, box: Size): Size {
  return 'fit' in node && node.fit === 'cover' ? box : containedSize(asset, box)
}

function containedSize({ width, height }: Size, box: Size): Size {
  const scale = Math.min(box.width / width, box.height / height)
  return { width: width * scale, height: height * scale }
}
