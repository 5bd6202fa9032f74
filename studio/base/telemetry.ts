type EventData = Record<string, string | number | boolean>

/** What the page's telemetry client does with what it is told. */
interface TelemetryListener {
  event(name: string, data: EventData): void
  error(error: unknown, options: { subject: string; handled: boolean }): void
  featureUsed(feature: string): void
  onboardingMilestone(name: OnboardingMilestone): void
  panelMark(mark: PanelMark): void
}

type OnboardingMilestone = 'agent_connected' | 'first_agent_request' | 'first_agent_success'
type PanelMark = 'message' | 'first-status'

/** Workers report here; the page's client listens. */
export const WORKER_ERROR_CHANNEL = 'quobrix-telemetry-worker-errors'

export interface WorkerErrorReport {
  subject: string
  name: string
  message: string
  stack?: string
  handled: boolean
}

let listener: TelemetryListener | null = null

/** The client asks for the person's consent itself: until it listens, all calls do nothing. */
export function listenToTelemetry(client: TelemetryListener): void {
  listener = client
}

export function sendTelemetryEvent(name: string, data: EventData): void {
  listener?.event(name, data)
}

export function sendPlaybackSmoothness(record: EventData): void {
  listener?.event('preview.smoothness', record)
}

export function captureError(error: unknown, options: { subject: string; handled: boolean }): void {
  if ('window' in globalThis) listener?.error(error, options)
  else reportFromWorker(error, options)
}

/** Counts a feature when an edit first uses it. */
export function noteFeatureUse(feature: string): void {
  listener?.featureUsed(feature)
}

export function recordOnboardingMilestone(name: OnboardingMilestone): void {
  listener?.onboardingMilestone(name)
}

export function recordPanelMark(mark: PanelMark): void {
  listener?.panelMark(mark)
}

function reportFromWorker(error: unknown, { subject, handled }: { subject: string; handled: boolean }): void {
  const report: WorkerErrorReport =
    error instanceof Error
      ? { subject, name: error.name, message: error.message, stack: error.stack, handled }
      : { subject, name: 'Error', message: String(error), handled }
  try {
    const channel = new BroadcastChannel(WORKER_ERROR_CHANNEL)
    channel.postMessage(report)
    channel.close()
  } catch {
    // Without broadcast channels there is nobody to tell.
  }
}
