import { listVoices, VOICE_LANGUAGES } from '@/creation/generation/voices'
import { hostedAccount } from '@/storage/session'

/** The voices that can read a script aloud. Those of the speech service need an account. */
export async function describeVoices(): Promise<object> {
  const isSignedIn = hostedAccount() !== null
  const voices = isSignedIn ? await listVoices() : []
  return {
    languages: VOICE_LANGUAGES,
    builtIn: voices.filter(({ cloned }) => !cloned),
    cloned: voices.filter(({ cloned }) => cloned),
    onDevice: [],
    notes: isSignedIn
      ? []
      : ['Built-in and cloned voices belong to the speech service. Sign in in the studio to list them.'],
  }
}
