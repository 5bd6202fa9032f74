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
export function timelineMotionFindings(
  view: ReviewTimeline,
  options: MotionCheckOptions = { wholeVideo: true },
): PlacedMotionFinding[] {
  const judged = new Set<string>()
  const nested = compositionInstances(view.items, view.compositionById).flatMap(({ composition, offset }) => {
    const { id, name, durationInFrames: endFrame } = composition
    if (judged.has(id)) return []
    judged.add(id)
    return runMotionChecks(viewOfComposition({}, composition, view), { nested: true, endFrame })
      .filter(({ code }) => code !== 'many_tracks')
      .map((finding) => ({ ...finding, composition: { id, name, offset } }))
  })
  return [...runMotionChecks(view, options), ...nested]
}

/** The same for the report on a whole video, in frames of the timeline. */
export function nestedMotionFindings(view: ReviewTimeline, options: MotionCheckOptions): ReviewFinding[] {
  return timelineMotionFindings(view, options).map(({ composition, ...finding }) => {
    const filed = { ...fileFinding(finding.code, options.kind), ...finding }
    if (!composition) return filed
    const { name, offset } = composition
    const { frame, toFrame, message } = finding
    const place =
      frame === undefined ? `in ${quoteOutside(name)}` : `in ${quoteOutside(name)}, its frame ${frame}`
    return {
      ...{ ...filed, message: `${message} (${place})` },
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
