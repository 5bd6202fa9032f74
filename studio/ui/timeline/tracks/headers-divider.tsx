/*
 * Lets the column of track headers be widened by dragging and reset to its default. Moves write
 * the width to the layout store without persisting it; the release writes it once more in the
 * normal way. A stored null means that no width was chosen, and then the reset is not offered.
 */
import type { PointerEvent } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useStore } from '@/base/use-store'
import { ResettableDivider } from '@/ui/kit/resettable-divider'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutMetrics } from '@/ui/shell/editor/layout-metrics'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'

const WIDTH_LIMITS = { min: 120, max: 360 }

/** Gives long names of tracks more room. */
export function TrackHeadersDivider() {
  const translate = useTranslate()
  const width = useStore(EditorLayoutStore, (state) => state.trackHeadersWidth)
  const { setSidePanelWidth } = EditorLayoutStore.getState()
  const startDrag = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    const before = width ?? EditorLayoutMetrics.timelineSidebarWidth
    let latest = before
    const finish = (final: number | null) => setSidePanelWidth('tracks', final)
    startPointerDrag(press, {
      holder: press.currentTarget,
      move({ clientX }) {
        // Measured from the press, so rounding or clamping never adds up: from 200, a pull of 220
        // to the right gives 420 and is held at 360.
        latest = Math.max(WIDTH_LIMITS.min, Math.min(WIDTH_LIMITS.max, before + clientX - press.clientX))
        setSidePanelWidth('tracks', latest, { persist: false })
      },
      end: () => finish(latest),
      // Restores the stored value, not the number in before, so an unset width stays null.
      cancel: () => finish(width),
    })
  }
  return (
    <ResettableDivider
      showReset={width !== null}
      resetLabel={translate('timeline.trackHeader.resetWidth')}
      onPress={startDrag}
      onReset={() => setSidePanelWidth('tracks', null)}
    />
  )
}
