/*
 * Adds position keys to layers whose size is animated about an off-centre anchor, so that the
 * anchor stays in place on screen. It works from the size keys already in the run, so it has to
 * come after the calls that add them.
 */
import { firstOf } from '@/base/known-entries'
import { type AnimationRun, addKey, refuseCall, valueAt } from './animation-run'

/** A layer that grows about another point than its centre moves its centre along. */
export function compensateAnchors(run: AnimationRun): void {
  for (const { node, item } of run.layers) {
    const { x = 0, y = 0, width = 0, height = 0, anchorX, anchorY } = item.transform ?? {}
    // The anchor's distance from the centre as a share of the width: 50 of 200 gives -0.25.
    // Growing to 300 then moves x by (200 - 300) * -0.25 = 25.
    const across = anchorX === undefined || width === 0 ? 0 : anchorX / width - 0.5
    const down = anchorY === undefined || height === 0 ? 0 : anchorY / height - 0.5
    if (across === 0 && down === 0) continue
    const keys = run.keyframes.filter(({ itemId }) => itemId === item.id)
    const sizes = keys.filter(({ property }) => property === 'width' || property === 'height')
    if (sizes.length === 0) continue
    // The keys added below would mix with the script's own on the same properties.
    if (keys.some(({ property }) => property === 'x' || property === 'y')) {
      refuseCall(
        `anim.keyframes “${node}” cannot scale about a non-centre anchor while it also has position keys; nest the node in a group: animate position on the group and scale the node about its anchor.`,
      )
    }
    // Width and height may share a frame, which must get one position key.
    const frames = [...new Set(sizes.map(({ frame }) => frame))].sort((a, b) => a - b)
    for (const frame of frames) {
      const there = sizes.filter((key) => key.frame === frame)
      const { easing, easingConfig } = there.find(({ property }) => property === 'width') ?? firstOf(there)
      const timing = { frame, easing, ...(easingConfig && { easingConfig }) }
      const grown = {
        width: valueAt(run, item, 'width', frame),
        height: valueAt(run, item, 'height', frame),
      }
      if (across !== 0)
        addKey(run, item, { property: 'x', value: x + (width - grown.width) * across, ...timing })
      if (down !== 0)
        addKey(run, item, { property: 'y', value: y + (height - grown.height) * down, ...timing })
    }
  }
}
