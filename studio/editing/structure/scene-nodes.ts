import type { Rect, Size } from '@/base/geometry'
import { lookUp } from '@/base/known-entries'
import { containerContentSize, type LayoutContainer, placeInContainer } from './container-layout'

/** What the layout reads of a node of a scene script. */
export interface SceneNode extends Omit<LayoutContainer, 'kind'> {
  id: string
  /** A group holds others; `text` and media have sizes of their own. */
  kind: string
  children?: readonly string[]
  /** How a group stacks its children; `overlay` lays them over each other. */
  layout?: string
  /** Its children stand by their top left corners. */
  absolute?: boolean
  padding?: number | readonly [top: number, right: number, bottom: number, left: number]
  /** From the centre of the canvas; inside a container a nudge. */
  x?: number
  y?: number
  width?: number
  height?: number
  /** Of the safe area, such as `top-left` or `center`. */
  anchor?: string
  margin?: number
  /** Part of another node's picture, over which this one lies. */
  over?: { node: string; rect: unknown }
}

export interface SceneArea {
  canvas: Size
  safe: { left: number; top: number; width: number; height: number }
}

export interface SceneMeasure<Node extends SceneNode> {
  text(node: Node, width: number): Size & { lines: string[] }
  media(node: Node, box: Size): Size
  region(box: Rect, region: unknown): Rect
}

const MEDIA_KINDS: ReadonlySet<string> = new Set(['image', 'video', 'model'])

/** A layout in the making; boxes are in canvas pixels from the top left. */
export interface SceneLayout<Node extends SceneNode> {
  nodeById: ReadonlyMap<string, Node>
  measure: SceneMeasure<Node>
  sizes: Map<string, Size>
  boxes: Map<string, Rect>
  /** Of the texts, as they wrap. */
  lines: Map<string, string[]>
}

/** In rounds, as a node may lie over one that lies over another. Those over a node that never stands stay out. */
export function placeNodesOverRegions<Node extends SceneNode>(
  nodes: readonly Node[],
  layout: SceneLayout<Node>,
): void {
  const { boxes, measure } = layout
  const ready = nodes.flatMap((node) => {
    const { over } = node
    const below = over && boxes.get(over.node)
    return below ? [{ node, below, rect: over.rect }] : []
  })
  if (ready.length === 0) return
  for (const { node, below, rect } of ready) {
    const region = measure.region(below, rect)
    const fitted = { ...node, width: node.width ?? region.width, height: node.height ?? region.height }
    const size = measureSceneNode(fitted, region, layout)
    placeSceneNode(
      node,
      {
        x: region.x + (region.width - size.width) / 2 + (node.x ?? 0),
        y: region.y + (region.height - size.height) / 2 + (node.y ?? 0),
        ...size,
      },
      layout,
    )
  }
  placeNodesOverRegions(
    nodes.filter((node) => !ready.some((placed) => placed.node === node)),
    layout,
  )
}

/** With all that it holds; they have been measured with it. */
export function placeSceneNode<Node extends SceneNode>(
  node: Node,
  box: Rect,
  layout: SceneLayout<Node>,
): void {
  layout.boxes.set(node.id, box)
  if (node.kind !== 'group') return
  const children = childrenOf(node, layout)
  const sizes = children.map((child) => lookUp(layout.sizes, child.id))
  const [top, right, bottom, left] = paddingOf(node)
  const inner = { width: box.width - left - right, height: box.height - top - bottom }
  const corners = node.absolute ? [] : placeInContainer(stackingOf(node), inner, sizes)
  for (const [at, child] of children.entries()) {
    const { x, y } = corners[at] ?? { x: 0, y: 0 }
    const place = { x: box.x + left + x + (child.x ?? 0), y: box.y + top + y + (child.y ?? 0) }
    placeSceneNode(child, { ...place, ...sizes[at]! }, layout)
  }
}

export function measureSceneNode<Node extends SceneNode>(
  node: Node,
  offered: Size,
  layout: SceneLayout<Node>,
): Size {
  const size = sizeOf(node, offered, layout)
  layout.sizes.set(node.id, size)
  return size
}

function sizeOf<Node extends SceneNode>(node: Node, offered: Size, layout: SceneLayout<Node>): Size {
  const box = { width: node.width ?? offered.width, height: node.height ?? offered.height }
  if (node.kind === 'text') {
    const { lines, width, height } = layout.measure.text(node, box.width)
    layout.lines.set(node.id, lines)
    return { width, height }
  }
  if (MEDIA_KINDS.has(node.kind)) return layout.measure.media(node, box)
  if (node.kind !== 'group') return { width: node.width ?? 0, height: node.height ?? 0 }
  const [top, right, bottom, left] = paddingOf(node)
  const inner = {
    width: Math.max(0, box.width - left - right),
    height: Math.max(0, box.height - top - bottom),
  }
  const content = contentSizeOf(node, inner, layout)
  return {
    width: node.width ?? content.width + left + right,
    height: node.height ?? content.height + top + bottom,
  }
}

function contentSizeOf<Node extends SceneNode>(node: Node, inner: Size, layout: SceneLayout<Node>): Size {
  const children = childrenOf(node, layout)
  const sizes = children.map((child) => measureSceneNode(child, inner, layout))
  if (node.absolute) {
    return {
      width: Math.max(0, ...children.map((child, at) => (child.x ?? 0) + sizes[at]!.width)),
      height: Math.max(0, ...children.map((child, at) => (child.y ?? 0) + sizes[at]!.height)),
    }
  }
  const stacking = stackingOf(node)
  const content = containerContentSize(stacking, sizes)
  const isFree = children.map((child) => child.kind === 'text' && child.width === undefined)
  const freeWidth = sizes.reduce((sum, size, at) => sum + (isFree[at] ? size.width : 0), 0)
  if (stacking.kind !== 'row' || content.width <= inner.width || freeWidth === 0) return content
  // The texts of a row that is too long wrap within what the others leave.
  const share = (inner.width - content.width + freeWidth) / isFree.filter(Boolean).length
  const wrapped = children.map((child, at) =>
    isFree[at]
      ? measureSceneNode(child, { width: Math.max(1, share), height: inner.height }, layout)
      : sizes[at]!,
  )
  return containerContentSize(stacking, wrapped)
}

/** Without an anchor the node counts from the centre of the canvas, with one from that place in the safe area. */
export function placeAnchoredNode(node: SceneNode, size: Size, { canvas, safe }: SceneArea): Rect {
  const { x = 0, y = 0, anchor, margin = 0 } = node
  const { width, height } = size
  if (!anchor) {
    return { x: canvas.width / 2 + x - width / 2, y: canvas.height / 2 + y - height / 2, width, height }
  }
  const [vertical = '', horizontal = vertical] = anchor.split('-')
  const at = (word: string, start: number, length: number, own: number) => {
    if (word === 'left' || word === 'top') return start + margin
    if (word === 'right' || word === 'bottom') return start + length - own - margin
    return start + (length - own) / 2
  }
  return {
    x: at(isAcross(horizontal) ? horizontal : '', safe.left, safe.width, width) + x,
    y: at(isAcross(vertical) ? '' : vertical, safe.top, safe.height, height) + y,
    width,
    height,
  }
}

function childrenOf<Node extends SceneNode>(node: Node, { nodeById }: SceneLayout<Node>): Node[] {
  return (node.children ?? []).flatMap((id) => nodeById.get(id) ?? [])
}

function isAcross(word: string): boolean {
  return word === 'left' || word === 'right'
}

function stackingOf({ layout, gap, align, justify, columns }: SceneNode): LayoutContainer {
  return { kind: layout === 'overlay' ? 'stack' : (layout ?? 'column'), gap, align, justify, columns }
}

function paddingOf({ padding = 0 }: SceneNode): readonly [number, number, number, number] {
  return typeof padding === 'number' ? [padding, padding, padding, padding] : padding
}
