/*
 * Drives the recorder dialog in a browser from opening to closing, with a generated tone in place
 * of a microphone. The steps build on each other: the level has to rise, then a device is chosen,
 * the offset shifted, and a take begun, paused and cancelled, before the dialog can be closed.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { VoiceRecorderStore } from '@/text/speech/voice-recording'
import '@/ui/kit/theme.css'
import { openVoiceRecorder, VoiceRecorder } from './voice-recorder'

test('shows the microphone, records, pauses and gives a take up', async () => {
  const context = new AudioContext()
  // An oscillator feeds the stream, so the meter has a steady sound to show. Each call makes a new
  // stream, because choosing another device opens the microphone again.
  const openMicrophone = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    const voice = context.createOscillator()
    const output = context.createMediaStreamDestination()
    voice.connect(output)
    voice.start()
    return output.stream
  })
  const devices = [{ kind: 'audioinput', deviceId: 'desk', label: 'Desk microphone' }] as MediaDeviceInfo[]
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue(devices)
  CurrentProjectStore.setState({ currentProject: { id: 'film' } as Project })
  fillTimeline({ items: [] })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<VoiceRecorder />)
  openVoiceRecorder()
  const level = page.getByRole('meter')
  await expect.poll(() => (level.element() as HTMLMeterElement).value).toBeGreaterThan(0.3)

  await page.getByRole('combobox', { name: 'Microphone' }).click()
  await page.getByRole('option', { name: 'Desk microphone' }).click()
  // The choice restarts the monitor in an effect, so the newest request is polled until it names
  // the device.
  await expect
    .poll(() => openMicrophone.mock.lastCall![0])
    .toMatchObject({ audio: { deviceId: { exact: 'desk' } } })
  await page.getByRole('button', { name: 'Move the take later' }).click()
  await expect.element(page.getByText('10 ms')).toBeVisible()

  await page.getByRole('button', { name: 'Record voiceover' }).click()
  await page.getByRole('button', { name: 'Pause recording' }).click()
  await expect.element(page.getByRole('button', { name: 'Resume recording' })).toBeVisible()
  await page.getByRole('button', { name: 'Cancel recording' }).click()
  // Read without polling, so cancelling has to be back at idle by the time the click resolves.
  expect(VoiceRecorderStore.getState().status).toBe('idle')
  await page.getByRole('button', { name: 'Close' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  root.unmount()
  await context.close()
})
