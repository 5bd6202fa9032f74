/*
 * Prepares review findings for a report: it marks the waived ones, folds repeats into single
 * findings and words the place of each. Merging runs twice over the same grouping helper, first by
 * problem over frames, then by wording over layers. Both passes build their keys from category,
 * code, severity and waiver, and join matches without changing the input objects. The place text
 * then reads the frame and layer lists that joining has filled.
 */
import type { MergedFinding, Waiver } from '../records'

/**
 * Six entries are listed whole; from the seventh on, the list ends in an ellipsis.
 */
const SHORT_LIST_LENGTH = 6

/** Where a waiver names a layer, it keeps the finding on that layer alone. */
export function applyWaivers(
  findings: readonly MergedFinding[],
  waivers: readonly Waiver[],
): MergedFinding[] {
  return findings.map((finding) => {
    // The first match wins, so the order of the waivers decides which reason is kept when two of
    // them cover one finding.
    const waiver = waivers.find(
      ({ code, itemId }) => code === finding.code && (itemId === undefined || itemId === finding.itemId),
    )
    return waiver ? { ...finding, waived: waiver.reason } : finding
  })
}

/** One finding for each problem, with all the frames and layers that it was met at. */
export function mergeFindings(findings: readonly MergedFinding[]): MergedFinding[] {
  const byPlace = mergeBy(findings, problemKey)
  // A grouped finding keeps its problem key here, so its group isn't folded into another that has
  // the same message.
  const merged = mergeBy(byPlace, (finding) => (finding.group ? problemKey(finding) : wordingKey(finding)))
  // A group is told only along with several parts; with a single layer, the layer's own id says
  // more.
  return merged.map(({ group, ...finding }) => (group && finding.parts ? { ...finding, group } : finding))
}

/** The frames and layers of one finding's line, with a space before each. */
export function findingPlace({ frame, frames, toFrame, parts, group, itemId }: MergedFinding): string {
  const all = frames ?? (frame === undefined ? [] : [frame])
  return tellFrames(all, toFrame) + tellLayers(parts, group, itemId)
}

function tellFrames(frames: readonly number[], toFrame: number | undefined): string {
  if (frames.length === 0) return ''
  // A span is told by its ends, such as " f30–60".
  if (toFrame !== undefined) return ` f${frames[0]}–${toFrame}`
  const listed = ` ${shortList(
    frames.map((frame) => `f${frame}`),
    ',',
  )}`
  return frames.length > SHORT_LIST_LENGTH
    ? `${listed} (${frames.length} frames, to f${frames.at(-1)})`
    : listed
}

function tellLayers(parts: readonly string[] | undefined, group?: string, itemId?: string): string {
  if (!parts) return itemId ? ` ${itemId}` : ''
  const listed = shortList(parts, ', ')
  return group ? ` ${group} (${parts.length} parts: ${listed})` : ` ${parts.length} layers: ${listed}`
}

function shortList(entries: readonly string[], separator: string): string {
  const shown = entries.slice(0, SHORT_LIST_LENGTH)
  return [...shown, ...(shown.length < entries.length ? ['…'] : [])].join(separator)
}

function mergeBy(
  findings: readonly MergedFinding[],
  keyOf: (finding: MergedFinding) => string,
): MergedFinding[] {
  const merged = new Map<string, MergedFinding>()
  for (const finding of findings) {
    const key = keyOf(finding)
    // A map keeps a key at its first position, so a joined finding stays where its problem first
    // came up.
    const first = merged.get(key)
    merged.set(key, first ? joinFindings(first, finding) : finding)
  }
  return [...merged.values()]
}

/** The same problem of a layer or group: figures in the message may differ from frame to frame. */
function problemKey(finding: MergedFinding): string {
  const { group, itemId = '', frame, toFrame, message } = finding
  const place = group ? `group ${group}` : itemId
  // Findings over a span join only when both ends agree, while those at single frames share the
  // empty range and join freely.
  const range = toFrame === undefined ? '' : `${frame}–${toFrame}`
  // Figures become "#", so "1.2 LU under" and "3 LU under" count as one problem.
  return [stateKey(finding), place, range, message.replaceAll(/\d+(\.\d+)?/g, '#')].join('|')
}

/** The same words about different places. */
function wordingKey(finding: MergedFinding): string {
  // The first word keeps these keys apart from problem keys, as the second pass puts both kinds
  // into one map.
  return ['said', stateKey(finding), finding.message].join('|')
}

function stateKey({ category, code, severity, waived = '' }: MergedFinding): string {
  return [category, code, severity, waived].join('|')
}

function joinFindings(first: MergedFinding, later: MergedFinding): MergedFinding {
  const { toFrame, ...joined } = first
  // The sort compares numbers, since the default one compares text and would put 100 before 20.
  const frames = [...new Set([...framesOf(first), ...framesOf(later)])].sort((a, b) => a - b)
  const parts = [...new Set([...layersOf(first), ...layersOf(later)])]
  // The end frame survives only if both findings cover the same span; message, layer and first
  // frame come from the earlier finding.
  const isSameRange = toFrame !== undefined && toFrame === later.toFrame && first.frame === later.frame
  return {
    ...joined,
    ...(isSameRange && { toFrame }),
    ...(frames.length > 1 && { frames }),
    ...(parts.length > 1 && { parts }),
  }
}

function framesOf({ frame, frames }: MergedFinding): readonly number[] {
  return frames ?? (frame === undefined ? [] : [frame])
}

function layersOf({ itemId, parts }: MergedFinding): readonly string[] {
  return parts ?? (itemId === undefined ? [] : [itemId])
}
