/*
 * Shows a button for each compound clip on the way from the open sequence down to the innermost
 * one. The path comes from the breadcrumbs of the navigation store, and a click hands the store
 * the position to go back to.
 */
import { ChevronRight } from 'lucide'
import { Fragment } from 'react'
import { useStore } from '@/base/use-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './composition-path.css'

const InsideIcon = createIcon(ChevronRight, 'InsideIcon')

/** The way back out of the compound clips that are open inside each other. */
export function CompositionPath() {
  const translate = useTranslate()
  const breadcrumbs = useStore(CompositionNavigationStore, (state) => state.breadcrumbs)
  // The first breadcrumb is left out, since it stands for the sequence itself. That shifts the
  // positions by one: with breadcrumbs main, A, B the buttons are A at 0 and B at 1, and a click
  // on A calls `leaveTo(1)`. With one breadcrumb or none, nothing is drawn.
  const inner = breadcrumbs.slice(1)
  if (inner.length === 0) return null
  return (
    <nav className="quobrix-composition-path" aria-label={translate('timeline.compositionPath')}>
      {inner.map(({ compositionId, label }, at) => (
        <Fragment key={compositionId}>
          <InsideIcon size={12} />
          <button
            type="button"
            data-tooltip=""
            aria-current={at === inner.length - 1 ? 'page' : undefined}
            onClick={() => CompositionNavigationStore.getState().leaveTo(at + 1)}
          >
            {label}
          </button>
        </Fragment>
      ))}
    </nav>
  )
}
