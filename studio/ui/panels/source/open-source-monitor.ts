import { SourceMonitorStore } from '@/render/preview/source-monitor-store'

/** Shows the medium beside the timeline and gives it the keys. */
export function openSourceMonitor(mediaId: string): void {
  SourceMonitorStore.getState().setMediaId(mediaId)
  // By then the monitor is drawn, and a menu that led here has given the focus back.
  requestAnimationFrame(() => document.querySelector<HTMLElement>('.quobrix-source-monitor')?.focus())
}
