/*
 * Finds boxes that hold a rebuilt interface and tells where one is too small or where a part
 * sticks out of its box. `findInterfacePanels` goes by resting edges where a layer has them, so an
 * entrance still under way doesn't change what belongs to a box. `checkPanels` then compares the
 * current bounds of the parts with those of the box.
 */
import { fillsCanvas, outsideBy, quoteLayer } from '../perception/layer-edges'
import type { InspectedLayer, LayerEdges, LayoutFinding, LayoutFrame } from '../records'

export interface InterfacePanel {
  panel: InspectedLayer
  children: InspectedLayer[]
}

type Finding = Omit<LayoutFinding, 'category'>

/** With fewer parts a filled box is a card, not an interface. */
const PANEL_MIN_CHILDREN = 6
const PANEL_MIN_CHILDREN_OF_A_KIND = 2
/** Of the frame's width. */
const PANEL_MIN_WIDTH_SHARE = 0.5
/** px. */
const CONTAINER_TOLERANCE_PX = 8
const INSIDE_TOLERANCE_PX = 2

/** The filled boxes that hold a rebuilt interface: several words and several other parts rest inside. */
export function findInterfacePanels(
  layers: readonly InspectedLayer[],
  canvas: LayoutFrame['canvas'],
): InterfacePanel[] {
  return layers.flatMap((panel) => {
    const box = restOf(panel)
    if (!panel.opaque || panel.text || panel.type === 'video' || fillsCanvas(box, canvas)) return []
    // Layers without a `z` count as 0, and one on the same level as the panel isn't inside it.
    const children = layers.filter(
      (layer) =>
        layer !== panel &&
        layer.scope === panel.scope &&
        (layer.z ?? 0) > (panel.z ?? 0) &&
        outsideBy(restOf(layer), box) <= INSIDE_TOLERANCE_PX,
    )
    const texts = children.filter((layer) => layer.text).length
    // Two words and four other parts pass; one word and nine others don't, as the rarer kind has
    // to reach two.
    const isInterface =
      children.length >= PANEL_MIN_CHILDREN &&
      Math.min(texts, children.length - texts) >= PANEL_MIN_CHILDREN_OF_A_KIND
    return isInterface ? [{ panel, children }] : []
  })
}

export function checkPanels({ layers, canvas }: LayoutFrame): Finding[] {
  const panels = findInterfacePanels(layers, canvas)
  const inner = new Set(panels.flatMap(({ children }) => children))
  // A panel inside another isn't outermost, so a nested box doesn't keep the outer one from
  // standing alone.
  const outermost = panels.filter(({ panel }) => !inner.has(panel))
  return panels.flatMap(({ panel, children }) => {
    const share = restOf(panel).width / canvas.width
    // Several interfaces side by side, and the boxes within one, can't each be that wide.
    const isAlone = outermost.length === 1 && outermost[0]?.panel === panel
    // In landscape, 800 px of 1920 are 42 % and told; exactly half passes.
    const isSmall = isAlone && share < PANEL_MIN_WIDTH_SHARE && canvas.width > canvas.height
    const small: Finding = {
      code: 'small_panel',
      itemId: panel.id,
      message: `holds an interface ${Math.round(100 * share)} % of the frame's width; a rebuilt interface reads at 60–80 % (about 1200–1500 px wide at 1080p), its text at least 28 px`,
    }
    // A part of nested panels is checked against each of them.
    return [...(isSmall ? [small] : []), ...children.flatMap((child) => outsideContainer(child, panel) ?? [])]
  })
}

function outsideContainer(child: InspectedLayer, panel: InspectedLayer): Finding | undefined {
  // Bounds, not resting edges: the part rests inside, so what sticks out comes from movement of
  // either one.
  const outside = outsideBy(child.bounds, panel.bounds)
  if (child.transitioning || panel.transitioning || outside <= CONTAINER_TOLERANCE_PX) return undefined
  return {
    code: 'outside_container',
    itemId: child.id,
    otherItemId: panel.id,
    message: `shows ${Math.round(outside)} px outside ${quoteLayer(panel)}, which it rests inside: bring it in after its container has opened, or grow them together (group them)`,
  }
}

function restOf({ rest, bounds }: InspectedLayer): LayerEdges {
  return rest ?? bounds
}
