/*
 * Draws one of two trees inside an app-level error boundary: the page that signs a person in to
 * the desktop app from a browser, or the studio. The studio starts its page-wide listeners when it
 * mounts and ends them when it unmounts. Its router sits inside the session gate, and with a
 * configured API origin inside the onboarding gate too. The toaster stands beside the gates and
 * arrives later, as code of its own.
 */
import { RouterProvider } from '@tanstack/react-router'
import { type ComponentType, useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { createLogger } from '@/base/logger'
import { lazyPart } from '@/ui/kit/lazy-part'
import { TooltipProvider } from '@/ui/kit/tooltip'
import { blockBrowserZoom } from './block-zoom'
import { answerCloseRequests } from './close-request'
import { ErrorBoundary } from './error-boundary'
import { blockFileDrops } from './file-drops'
import { ENSURE_TOASTER } from './notice-toasts'
import { OnboardingGate } from './onboarding-gate'
import { router } from './routes'
import { SessionGate } from './session-gate'
import { DESKTOP_SIGN_IN_PATH, HAS_ACCOUNT_SERVICE } from './sign-in-client'
import { followThemeChanges } from './theme-preference'

/** After the start, but before a notice that the connection is gone. */
const LOAD_TOASTER_AFTER_MS = 2_000

const log = createLogger('Start')

const DesktopSignInPage = lazyPart(async () => (await import('./desktop-sign-in-page')).default)

export function AppRoot() {
  // The desktop app has a bridge, so there the same path still draws the studio.
  const isDesktopSignIn =
    HAS_ACCOUNT_SERVICE && location.pathname === DESKTOP_SIGN_IN_PATH && !getDesktopBridge()
  return <ErrorBoundary level="app">{isDesktopSignIn ? <DesktopSignInPage /> : <Studio />}</ErrorBoundary>
}

function Studio() {
  const Toaster = useToaster()
  useEffect(() => {
    // Not among the ends below: the updater is followed for as long as the page lives, and a
    // second call returns at once.
    if (getDesktopBridge()?.updates) {
      void import('./desktop-updates').then(({ followDesktopUpdates }) => followDesktopUpdates())
    }
    const ends = [blockBrowserZoom(), blockFileDrops(), followThemeChanges(), answerCloseRequests()]
    return () => {
      for (const end of ends) end()
    }
  }, [])
  return (
    <TooltipProvider>
      <SessionGate>
        {/* The setting itself, so that a build without a service leaves the questions out. */}
        {import.meta.env.VITE_API_ORIGIN ? (
          <OnboardingGate>
            <RouterProvider router={router} />
          </OnboardingGate>
        ) : (
          <RouterProvider router={router} />
        )}
      </SessionGate>
      {Toaster && <Toaster />}
    </TooltipProvider>
  )
}

/** While the code of the toasts can't be fetched, the studio does without, and each notice tries again. */
function useToaster(): ComponentType | null {
  const [Toaster, setToaster] = useState<ComponentType | null>(null)
  useEffect(() => {
    const load = async () => {
      try {
        const { default: Loaded } = await import('./toaster')
        // React would call a bare component as an updater function, so it is wrapped in one that
        // returns it.
        setToaster(() => Loaded)
      } catch (error) {
        log.warn('Notices cannot be shown', error)
      }
    }
    // The timer and the event may both load. The second import yields the same module, so the
    // state doesn't change.
    const timer = setTimeout(load, LOAD_TOASTER_AFTER_MS)
    addEventListener(ENSURE_TOASTER, load)
    return () => {
      clearTimeout(timer)
      removeEventListener(ENSURE_TOASTER, load)
    }
  }, [])
  return Toaster
}
