import { RouterProvider } from '@tanstack/react-router'
import { lazy, Suspense, useEffect, useState } from 'react'
import { TooltipProvider } from '@/ui/kit/tooltip'
import { blockBrowserZoom } from './block-zoom'
import { answerCloseRequests } from './close-request'
import { ErrorBoundary } from './error-boundary'
import { ENSURE_TOASTER } from './notice-toasts'
import { OnboardingGate } from './onboarding-gate'
import { router } from './routes'
import { SessionGate } from './session-gate'
import { followThemeChanges } from './theme-preference'
import { announceDesktopUpdates } from './update-notice'

const Toaster = lazy(() => import('./toaster'))

export function AppRoot() {
  const wantsToaster = useWantsToaster()
  useEffect(() => {
    const ends = [blockBrowserZoom(), followThemeChanges(), answerCloseRequests(), announceDesktopUpdates()]
    return () => {
      for (const end of ends) end()
    }
  }, [])
  return (
    <ErrorBoundary level="app">
      <TooltipProvider>
        <SessionGate>
          <OnboardingGate>
            <RouterProvider router={router} />
          </OnboardingGate>
        </SessionGate>
        {wantsToaster && (
          <Suspense>
            <Toaster />
          </Suspense>
        )}
      </TooltipProvider>
    </ErrorBoundary>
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
