import { generateSpeechFile, localVoices, type SpeechRequest } from '@/local-ai/synthesis/local-voice'
import type { SpeechFile } from '@/local-ai/voice-clone/records'
import { generateCloneSpeechFile, listCloneVoices } from '@/local-ai/voice-clone/voice-clone-speech'

/** A voice that speaks on this device. */
export interface DeviceVoice {
  /** Unique among all of them. */
  key: string
  label: string
  /** It reads any language by itself, at its own speed. */
  isFixed: boolean
  speak(request: Omit<SpeechRequest, 'voice'>): Promise<SpeechFile>
}

export function standardVoices(): DeviceVoice[] {
  return localVoices().map(({ id, label }) => ({
    ...{ key: id, label, isFixed: false },
    speak: (request) => generateSpeechFile({ ...request, voice: id }),
  }))
}

/** Null until their model is on this device. */
export async function furtherVoices(): Promise<DeviceVoice[] | null> {
  const voices = await listCloneVoices().catch(() => null)
  return (
    voices?.map(({ id, label }) => ({
      ...{ key: `clone:${id}`, label, isFixed: true },
      speak: ({ text, signal, onProgress }) =>
        generateCloneSpeechFile({ text, voice: id, signal, onProgress }),
    })) ?? null
  )
}
