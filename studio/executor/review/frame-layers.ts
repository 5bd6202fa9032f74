/*
 * Gathers what the layout rules need to know about one frame, runs them, and returns the outcome
 * as text and records. layoutFrameAt works without rendering: it estimates the luminance behind
 * texts and leaves visibility empty. inspectFrameLayers starts from that, because the measurements
 * need its layers, and then puts measured values in place of the estimates for whichever render
 * functions it was given. Only after that are the rules run, so they judge the best values at
 * hand.
 */
import type { SafeArea } from '@quobrix/agent-core/records'
import { safeAreaRect } from '@quobrix/agent-core/safe-areas'
import {
  backdropLuminance,
  backgroundLuminanceRange,
  changedPixelShare,
  type RenderFrame,
} from '../perception/backdrops'
import { type DrawnLayer, drawnLayersAt } from '../perception/drawn-layers'
import { evaluateFrame } from '../perception/frame-evaluation'
import { inspectLayers } from '../perception/inspected-layers'
import { layerHandles } from '../perception/layer-handles'
import { withoutLayers, withoutTextLayers } from '../perception/solo-layers'
import type { InspectedLayer, LayoutFinding, LayoutFrame, LuminanceRange, ReviewTimeline } from '../records'
import { captionPlacement } from './captions/caption-boxes'
import { layoutReportText, reviewLayout } from './frame-layout'
import { findInterfacePanels } from './interface-panels'
import { timelineMotionLines } from './motion/motion-notes'

interface FrameInspection {
  text: string
  issues: LayoutFinding[]
  seen: { layers: number; words: number; families: string[] }
  layers: InspectedLayer[]
}

/** What renders told of a frame. */
export type FrameMeasures = Partial<Pick<LayoutFrame, 'backgrounds' | 'visibility'>>

/** A frame takes one render for each. */
const MAX_PROBED_LAYERS = 12

/** px, of the longer side. */
const BACKDROP_EDGE = 480
/**
 * Both pictures of a comparison must be rendered at this size, or their pixels would not line up.
 */
const VISIBILITY_EDGE = 960

/** The layout of a frame with its problems, as text and as records. */
export async function inspectFrameLayers(
  { view, itemIds }: { view: ReviewTimeline; itemIds?: readonly string[] },
  context: {
    frame: number
    safeArea?: SafeArea
    allItemIds: readonly string[]
    /** Measures the contrast of texts. */
    contrast?: RenderFrame
    /** Measures whether each layer shows. */
    probes?: RenderFrame
  },
): Promise<FrameInspection> {
  const { frame, safeArea, allItemIds, contrast, probes } = context
  const unmeasured = layoutFrameAt(view, frame, safeArea)
  const { layers } = unmeasured
  // A missing render function spreads nothing, so the estimate stays. A measured map replaces the
  // estimated one whole; the two are not merged.
  const layout = {
    ...unmeasured,
    ...(contrast && { backgrounds: await measureBackgrounds(view, frame, layers, contrast) }),
    ...(probes && {
      visibility: await measureVisibility(view, frame, layers.filter(isProbed), probes),
    }),
  }
  // A finding stays if either of its two layers was asked for. The counts and layers returned
  // below still cover the whole frame.
  const issues = reviewLayout(layout).filter(({ itemId, otherItemId }) => {
    return !itemIds || itemIds.includes(itemId) || itemIds.includes(otherItemId ?? '')
  })
  // An id without a handle is shown in full.
  const handles = layerHandles(allItemIds)
  const idOf = (id: string) => handles.get(id) ?? id
  const motion = await timelineMotionLines(view, idOf)
  return {
    text: [
      layoutReportText(layout, issues, idOf),
      ...(motion.length > 0 ? ['motion over the whole timeline:', ...motion] : []),
    ].join('\n'),
    issues,
    seen: {
      layers: layers.length,
      words: layers.reduce((sum, layer) => sum + (layer.text?.words ?? 0), 0),
      families: [...new Set(layers.flatMap((layer) => layer.text?.families ?? []))],
    },
    layers,
  }
}

/** All that the layout rules judge. What no render has told comes from the layers themselves, or stays unknown. */
export function layoutFrameAt(
  view: ReviewTimeline,
  frame: number,
  safeArea?: SafeArea,
  { backgrounds, visibility = new Map() }: FrameMeasures = {},
): LayoutFrame {
  const { canvas } = evaluateFrame(view, frame)
  const drawn = drawnLayersAt(view, frame)
  const inspected = inspectLayers(drawn, view, frame)
  const panels = findInterfacePanels(inspected, canvas)
  // Parts are found again by object identity, so the panels must hold the very objects in
  // `inspected`. The marked layers are copies, made after the lookup; checkOcclusion reads their
  // `ui` flag.
  const interfaceParts = new Set(panels.flatMap(({ panel, children }) => [panel, ...children]))
  const layers = inspected.map((layer) => (interfaceParts.has(layer) ? { ...layer, ui: true } : layer))
  return {
    frame,
    canvas,
    layers,
    visibility,
    captions: drawn.flatMap(({ item, transform, relativeFrame, nested }) => {
      // Captions are taken from subtitles at the top level, and one without a placement at this
      // frame adds nothing.
      if (item.type !== 'subtitle' || nested) return []
      return captionPlacement(item, transform, relativeFrame, canvas) ?? []
    }),
    safeArea: {
      name: safeArea ?? (canvas.height > canvas.width ? 'tiktok' : 'title'),
      rect: safeAreaRect(safeArea, canvas),
    },
    backgrounds: backgrounds ?? estimateBackgrounds(layers, drawn),
  }
}

/** The luminance behind each text, in a render without words. */
export async function measureBackgrounds(
  view: ReviewTimeline,
  frame: number,
  layers: readonly InspectedLayer[],
  renderFrame: RenderFrame,
): Promise<Map<string, LuminanceRange>> {
  // One picture serves all texts. The words are taken out first, as their own letters would
  // otherwise count as background.
  const picture = await renderFrame(frame, BACKDROP_EDGE, withoutTextLayers(view))
  return textRanges(layers, (layer) => backgroundLuminanceRange(picture, layer.bounds, view))
}

/** How much of the picture changes with each layer, as far as one frame's renders go. */
export async function measureVisibility(
  view: ReviewTimeline,
  frame: number,
  layers: readonly InspectedLayer[],
  renderFrame: RenderFrame,
  maxLayers = MAX_PROBED_LAYERS,
): Promise<Map<string, number>> {
  const visibility = new Map<string, number>()
  // Layers past the limit get no entry, which means unknown, not invisible. Twelve layers cost
  // thirteen renders: the whole frame, then one without each layer.
  const probed = layers.slice(0, maxLayers)
  // Leaves before the first render, so a frame with nothing to probe costs none.
  if (probed.length === 0) return visibility
  const whole = await renderFrame(frame, VISIBILITY_EDGE, view)
  for (const { id, bounds } of probed) {
    // One layer is missing at a time. If the picture barely changes without it, the layer hardly
    // shows.
    const rest = await renderFrame(frame, VISIBILITY_EDGE, withoutLayers(view, [id]))
    visibility.set(id, changedPixelShare(whole, rest, bounds, view))
  }
  return visibility
}

/** A layer that is only coming in, or hardly there, need not show yet. */
export function isProbed({ revealing, faint, transitioning }: InspectedLayer): boolean {
  return !revealing && !faint && !transitioning
}

function estimateBackgrounds(
  layers: readonly InspectedLayer[],
  drawn: readonly DrawnLayer[],
): Map<string, LuminanceRange> {
  // If an item is drawn more than once, the last entry is the one kept for its id.
  const drawnById = new Map(drawn.map((layer) => [layer.item.id, layer]))
  return textRanges(layers, (layer) => backdropLuminance(layer, layers, drawnById))
}

function textRanges(
  layers: readonly InspectedLayer[],
  rangeOf: (layer: InspectedLayer) => LuminanceRange | undefined,
): Map<string, LuminanceRange> {
  const ranges = new Map<string, LuminanceRange>()
  for (const layer of layers) {
    // Layers without text are skipped before `rangeOf` runs, and a text whose range is unknown is
    // left out of the map.
    const range = layer.text && rangeOf(layer)
    if (range) ranges.set(layer.id, range)
  }
  return ranges
}
