import { newId } from '@/base/ids'
import { generateSpeechFile, localVoices, type SpeechRequest } from '@/local-ai/synthesis/local-voice'
import type { SpeechFile } from '@/local-ai/voice-clone/records'
import {
  encodeReferenceAudioFromFile,
  generateCloneSpeechFile,
  listCloneVoices,
} from '@/local-ai/voice-clone/voice-clone-speech'
import { splitFileName } from '@/storage/workspace/paths'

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
    key: id,
    label,
    isFixed: false,
    speak: (request) => generateSpeechFile({ ...request, voice: id }),
  }))
}

/** For as long as the studio is open. */
const learntVoices: DeviceVoice[] = []

/** Null until their model is on this device. */
export async function furtherVoices(): Promise<DeviceVoice[] | null> {
  const voices = await listCloneVoices().catch(() => null)
  if (!voices) return null
  const ofModel = voices.map(
    ({ id, label }): DeviceVoice => ({
      key: `clone:${id}`,
      label,
      isFixed: true,
      speak: ({ text, signal, onProgress }) =>
        generateCloneSpeechFile({ text, voice: id, signal, onProgress }),
    }),
  )
  return [...ofModel, ...learntVoices]
}

/** Listens to a recording and adds its voice to the further ones. */
export async function learnVoice(
  recording: File,
  options: { signal: AbortSignal; onProgress(stage: string): void },
): Promise<DeviceVoice> {
  const promptAudioCodes = await encodeReferenceAudioFromFile(recording, options)
  const label = splitFileName(recording.name).stem
  const voice: DeviceVoice = {
    key: `learnt:${newId()}`,
    label,
    isFixed: true,
    speak: ({ text, signal, onProgress }) =>
      generateCloneSpeechFile({ text, voice: label, promptAudioCodes, signal, onProgress }),
  }
  learntVoices.push(voice)
  return voice
}
