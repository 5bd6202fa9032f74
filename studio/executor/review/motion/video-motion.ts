import { runInSlices } from '@quobrix/agent-core/event-loop'
import type { VideoKind } from '@quobrix/agent-core/records'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { compositionInstances } from '../../perception/composition-instances'
import { viewOfComposition } from '../../perception/drawn-layers'
import type { ReviewFinding, ReviewTimeline } from '../../records'
import { runMotionChecks } from './motion-checks'
import type { MotionCheckOptions, MotionFinding } from './records'
import { isShortForm } from './timing-problems'

/** A finding with the composition that it lies in, and the timeline frame at which that one's frame 0 first falls. */
export interface PlacedMotionFinding extends MotionFinding {
  composition?: { id: string; name: string; offset: number }
}

/** Every code with the heading it is filed under; most are worse in a short video. */
const FILED: Readonly<Record<string, Pick<ReviewFinding, 'category'> & Partial<ReviewFinding>>> = {
  many_tracks: { category: 'editability', severity: 'warn' },
  text_reflow: { category: 'motion', severity: 'warn' },
  opacity_snap: { category: 'motion', severity: 'fail' },
  flash: { category: 'colour', severity: 'fail' },
}

/** The motion of the timeline, then of each composition that it plays, judged once where it is placed first. */
export function* timelineMotionFindings(
  view: ReviewTimeline,
  options: MotionCheckOptions = { wholeVideo: true },
): Generator<void, PlacedMotionFinding[]> {
  const findings: PlacedMotionFinding[] = yield* runMotionChecks(view, options)
  const judged = new Set<string>()
  for (const { composition, offset } of compositionInstances(view.items, view.compositionById)) {
    const { id, name, durationInFrames: endFrame } = composition
    if (judged.has(id)) continue
    judged.add(id)
    const inner = viewOfComposition({}, composition, view)
    for (const finding of yield* runMotionChecks(inner, { nested: true, endFrame })) {
      if (finding.code === 'many_tracks') continue
      findings.push({ ...finding, composition: { id, name, offset } })
    }
  }
  return findings
}

/** The same for the report on a whole video, in frames of the timeline. */
export async function nestedMotionFindings(
  view: ReviewTimeline,
  options: MotionCheckOptions,
): Promise<ReviewFinding[]> {
  const findings = await runInSlices(timelineMotionFindings(view, options))
  return findings.map(({ composition, ...finding }) => {
    const filed = { ...fileFinding(finding.code, options.kind), ...finding }
    if (!composition) return filed
    const { name, offset } = composition
    const { frame, toFrame, message } = finding
    const place =
      frame === undefined ? `in ${quoteOutside(name)}` : `in ${quoteOutside(name)}, its frame ${frame}`
    return {
      ...filed,
      message: `${message} (${place})`,
      ...(frame !== undefined && { frame: frame + offset }),
      ...(toFrame !== undefined && { toFrame: toFrame + offset }),
    }
  })
}

function fileFinding(
  code: string,
  kind: VideoKind | undefined,
): Pick<ReviewFinding, 'category' | 'severity'> {
  const severity = isShortForm(kind) ? 'fail' : 'warn'
  return { severity, ...(FILED[code] ?? { category: 'motion' }) }
}
