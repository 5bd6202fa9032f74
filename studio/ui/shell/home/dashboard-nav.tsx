/*
 * Draws links to the workspace's two lists and marks the one named by `current`, for the styles
 * and for screen readers.
 */
import { Link } from '@tanstack/react-router'
import { useTranslate } from '@/ui/kit/use-translate'
import './dashboard-tabs.css'

/**
 * `as const` keeps the ids literal, so `current` takes just these, and a new entry extends its
 * type as well.
 */
const PAGES = [
  { id: 'projects', to: '/projects/all', label: 'projects.title' },
  { id: 'series', to: '/projects/series', label: 'projects.series' },
] as const

/** The way between the two lists of the workspace. */
export function DashboardNav({ current }: { current: (typeof PAGES)[number]['id'] }) {
  const translate = useTranslate()
  return (
    <nav className="quobrix-dashboard-nav" aria-label={translate('projects.dashboard')}>
      {PAGES.map(({ id, to, label }) => (
        <Link
          key={id}
          to={to}
          className="quobrix-dashboard-tab"
          data-state={id === current ? 'active' : 'inactive'}
          aria-current={id === current ? 'page' : undefined}
        >
          {translate(label)}
        </Link>
      ))}
    </nav>
  )
}
