/*
 * Keeps an error thrown while drawing from taking down more than the part inside the boundary.
 * React first turns the error into state, which makes render show FailedPart in place of the
 * children, and then calls componentDidCatch to log and report it.
 */
import { Component, type ReactNode } from 'react'
import { createLogger } from '@/base/logger'
import { captureError } from '@/base/telemetry'
import { errorText } from '@/base/text-error'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import './error-screen.css'

interface ErrorBoundaryProps {
  /** How much of the page is lost: all of it, a panel, or a small part. */
  level: 'app' | 'feature' | 'component'
  children: ReactNode
}

const log = createLogger('ErrorBoundary')

export class ErrorBoundary extends Component<ErrorBoundaryProps, { error: Error | null }> {
  override state: { error: Error | null } = { error: null }

  static getDerivedStateFromError(error: unknown): { error: Error } {
    // Anything can be thrown, even null. Wrapping it keeps the state truthy, which is how render
    // knows that something failed.
    return { error: error instanceof Error ? error : new Error(String(error)) }
  }

  override componentDidCatch(error: Error): void {
    log.error(`A ${this.props.level} failed to draw`, error)
    captureError(error, { subject: 'ErrorBoundary', handled: true })
  }

  override render(): ReactNode {
    const { error } = this.state
    if (!error) return this.props.children
    // Clearing the error mounts the children anew, with fresh state. If they throw again, the
    // boundary catches that as well.
    return (
      <FailedPart level={this.props.level} error={error} onRetry={() => this.setState({ error: null })} />
    )
  }
}

interface FailedPartProps {
  level: ErrorBoundaryProps['level']
  error: Error
  onRetry(): void
}

/**
 * The level is part of the text key, as in app.errorBoundary.panelError for a level 'panel', so a
 * new level needs a text of its own.
 */
function FailedPart({ level, error, onRetry }: FailedPartProps) {
  const translate = useTranslate()
  return (
    <div className="quobrix-error-screen" data-level={level} role="alert">
      <h2>{translate(`app.errorBoundary.${level}Error`)}</h2>
      <p>{errorText(error, translate('app.errorBoundary.unexpectedError'))}</p>
      <div>
        <Button size={level === 'app' ? 'default' : 'sm'} variant="secondary" onClick={onRetry}>
          {translate('app.errorBoundary.tryAgain')}
        </Button>
        {level === 'app' && (
          <Button onClick={() => location.reload()}>{translate('app.errorBoundary.reloadPage')}</Button>
        )}
      </div>
    </div>
  )
}
