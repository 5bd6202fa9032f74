/*
 * Draws the full-page screens for a route that failed and for an address or project that doesn't
 * exist. `RouteError` logs and reports what was thrown, picks a text by the kind of error and
 * offers the details for copying. Both screens share one button, which leaves through a full page
 * load.
 */
import { useEffect } from 'react'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { captureError } from '@/base/telemetry'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ProjectRefusedError } from '../home/project-launch'
import './error-screen.css'

const log = createLogger('Route')

/** A page that could not load or draw: why, as far as it is known, and the way back to the projects. */
export function RouteError({ error: thrown }: { error: unknown }) {
  const translate = useTranslate()
  // Anything can be thrown, even a string; the wrapper gives the rest of the component a `name`
  // and a `stack` to read.
  const error = thrown instanceof Error ? thrown : new Error(String(thrown))
  // Depends on `thrown`, not on `error`: for a value that is no `Error`, the wrapper is a new
  // object at each drawing and would log and report the same failure again.
  useEffect(() => {
    log.error('A page failed', thrown)
    captureError(thrown, { subject: 'ErrorBoundary', handled: true })
  }, [thrown])

  const copyDetails = async () => {
    try {
      // Writing to the clipboard can be refused by the browser, hence the notice in the `catch`.
      await navigator.clipboard.writeText(`${location.pathname}\n${error.stack ?? error}`)
      notices.success(translate('app.routeError.detailsCopied'))
    } catch {
      notices.error(translate('app.routeError.copyFailed'))
    }
  }
  const isRefused = error instanceof ProjectRefusedError
  // A name without an entry falls back to the general description. A refused project doesn't use
  // this; it shows the text of its own error.
  const cause = CAUSE_BY_ERROR_NAME[error.name] ?? 'description'
  return (
    <main className="quobrix-error-screen" data-level="app">
      <h1>{translate(isRefused ? 'projectTabs.openFailed' : 'app.routeError.title')}</h1>
      <p>{isRefused ? errorText(error) : translate(`app.routeError.${cause}`)}</p>
      <div>
        <BackToProjects />
        <Button variant="secondary" onClick={copyDetails}>
          {translate('app.routeError.copyDetails')}
        </Button>
      </div>
      <small>{translate('app.routeError.supportHint')}</small>
    </main>
  )
}

/** `data` is the id of a project that isn't there; any other address has none. */
export function NotFound({ data }: { data?: unknown }) {
  const translate = useTranslate()
  const what = data === undefined ? 'pageNotFound' : 'projectNotFound'
  return (
    <main className="quobrix-error-screen" data-level="app">
      <h1>{translate(`app.routeError.${what}Title`)}</h1>
      <p>{translate(`app.routeError.${what}Description`)}</p>
      <div>
        <BackToProjects />
      </div>
    </main>
  )
}

/** A full page load, so that nothing of what failed stays. */
function BackToProjects() {
  const translate = useTranslate()
  return (
    <Button onClick={() => location.assign('/projects')}>{translate('app.routeError.backToProjects')}</Button>
  )
}

/**
 * Keyed by `name` rather than by class, since browser failures such as `NotAllowedError` are all a
 * `DOMException` and differ only there.
 */
const CAUSE_BY_ERROR_NAME: Readonly<Record<string, TextIn<'app.routeError'> | undefined>> = {
  NotAllowedError: 'causePermission',
  NotFoundError: 'causeMissing',
  NotSupportedError: 'causeUnsupported',
  CorruptJsonError: 'causeDamaged',
}
