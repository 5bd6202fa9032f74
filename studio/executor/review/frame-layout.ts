/*
 * Gathers the layout findings of one frame and turns them into a text report. Each layer is first
 * judged by itself, while the checks that weigh layers against each other or the frame see just
 * those that reach the canvas. Occlusion is worked out before the rest, because its ids feed the
 * overlap check and later filter the findings. The checks return findings without a category,
 * which is added last from the code alone.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { canvasEdges, meets } from '../perception/layer-edges'
import type { InspectedLayer, LayoutFinding, LayoutFrame } from '../records'
import { checkBalance } from './frame-balance'
import {
  checkCaptionsOverContent,
  checkFamilies,
  checkMarks,
  checkOcclusion,
  checkOverlap,
  checkWordGaps,
} from './frame-checks'
import { checkPanels } from './interface-panels'
import { checkLayer } from './layer-checks'

type Finding = Omit<LayoutFinding, 'category'>

const BEHIND_CAMERA =
  'is behind the active camera, so nothing of it shows: move it in front of the camera, or turn the camera towards it'

/**
 * A code that is missing here falls through to 'composition', so a new text code has to be added
 * to count as typography.
 */
const TEXT_CODES = new Set([
  ...['text_overflow', 'text_cut', 'broken_word', 'text_paint_overflow', 'text_rewrap', 'text_widow'],
  ...['small_text', 'short_reading_time', 'too_many_families', 'word_gap'],
])

const MAX_NAME_LENGTH = 24

/** The layout of one frame as a designer would judge it. */
export function reviewLayout(frame: LayoutFrame): LayoutFinding[] {
  const { layers, canvas } = frame
  // A layer without a projection passes the camera test, so its bounds alone decide.
  const shown = layers.filter(
    (layer) => !layer.projected?.behindCamera && meets(layer.bounds, canvasEdges(canvas)),
  )
  const occluded = checkOcclusion(shown, frame)
  const occludedIds = new Set(occluded.map(({ itemId }) => itemId))
  // The layer checks run over all layers, not the shown ones, so that a layer off the canvas or
  // behind the camera still gets its findings.
  const findings: Finding[] = [
    ...layers.flatMap((layer) => layerFindings(layer, frame)),
    ...checkMarks(shown),
    ...checkPanels({ ...frame, layers: shown }),
    ...checkWordGaps(shown),
    ...occluded,
    ...checkOverlap(shown, occludedIds),
    ...checkFamilies(shown),
    ...checkBalance(shown, frame),
    ...checkCaptionsOverContent(shown, frame),
  ]
  return findings
    .filter(({ code, itemId }) => code !== 'invisible' || !occludedIds.has(itemId))
    .map((finding) => ({ ...finding, category: categoryOf(finding.code) }))
}

/** A header and one line a problem; `idOf` gives the id that the reader knows. */
export function layoutReportText(
  { frame, canvas, safeArea, layers }: LayoutFrame,
  findings: readonly LayoutFinding[],
  idOf: (id: string) => string = (id) => id,
): string {
  const header = [
    `layout at frame ${frame}`,
    `${canvas.width}x${canvas.height}`,
    `${safeArea.name} safe area`,
    counted(layers.length, 'layer'),
    findings.length === 0 ? 'no issues' : counted(findings.length, 'issue'),
  ]
  const layerById = new Map(layers.map((layer) => [layer.id, layer]))
  // The lookup needs the original id; `idOf` changes just the printed one.
  const lines = findings.map(({ itemId, code, message }) => {
    return `${idOf(itemId)} ${tellLayer(layerById.get(itemId))} ${code}: ${message}`
  })
  return [header.join(' · '), ...lines].join('\n')
}

function layerFindings(layer: InspectedLayer, frame: LayoutFrame): Finding[] {
  const problems = layer.projected?.behindCamera
    ? [{ code: 'behind_camera', message: BEHIND_CAMERA }]
    : checkLayer(layer, frame)
  return problems.map((problem) => ({ ...problem, itemId: layer.id }))
}

function tellLayer(layer: InspectedLayer | undefined): string {
  const { type = '', name = '' } = layer ?? {}
  // Cut before quoting, so the closing quote survives; quoting also escapes line breaks, which
  // keeps a name on its line.
  return name ? `${type} ${JSON.stringify(name.slice(0, MAX_NAME_LENGTH))}` : type
}

function categoryOf(code: string): LayoutFinding['category'] {
  if (code === 'low_contrast') return 'colour'
  return TEXT_CODES.has(code) ? 'typography' : 'composition'
}
