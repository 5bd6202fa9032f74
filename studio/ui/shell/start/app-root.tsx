import { RouterProvider } from '@tanstack/react-router'
import { lazy, Suspense, useEffect, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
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

const Toaster = lazy(() => import('./toaster'))
const DesktopSignInPage = lazy(() => import('./desktop-sign-in-page'))

export function AppRoot() {
  const isDesktopSignIn =
    HAS_ACCOUNT_SERVICE && location.pathname === DESKTOP_SIGN_IN_PATH && !getDesktopBridge()
  return (
    <ErrorBoundary level="app">
      <Suspense>{isDesktopSignIn ? <DesktopSignInPage /> : <Studio />}</Suspense>
    </ErrorBoundary>
  )
}

function Studio() {
  const wantsToaster = useWantsToaster()
  useEffect(() => {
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
      {wantsToaster && (
        <Suspense>
          <Toaster />
        </Suspense>
      )}
    </TooltipProvider>
  )
}

/** Toasts load with the first notice. */
function useWantsToaster(): boolean {
  const [isWanted, setIsWanted] = useState(false)
  useEffect(() => {
    const mount = () => setIsWanted(true)
    addEventListener(ENSURE_TOASTER, mount)
    return () => removeEventListener(ENSURE_TOASTER, mount)
  }, [])
  return isWanted
}
