import { fetchWithApiCredentials, hostedApiJson } from '@/base/hosted-api'
import { assertDownloaded, requireHostedAccount } from './hosted-requests'

/** A face that speaks a narration. */
export interface Presenter {
  id: string
  name: string
  /** The address of the portrait. */
  image: string
  /** Made by the account; the others are the service's. */
  own: boolean
}

const PATH = '/api/actors'

const listeners = new Set<() => void>()

/** The service's presenters, then the account's own. */
export async function listPresenters(signal?: AbortSignal): Promise<Presenter[]> {
  const { actors } = await hostedApiJson<{ actors: Presenter[] }>(
    PATH,
    { method: 'GET' },
    requireHostedAccount(),
    signal,
  )
  return [...actors.filter(({ own }) => !own), ...actors.filter(({ own }) => own)]
}

export async function createPresenter(request: {
  photo: File
  name: string
  gender: 'male' | 'female'
}): Promise<Presenter> {
  const form = new FormData()
  for (const [field, value] of Object.entries(request)) form.set(field, value)
  const made = await hostedApiJson<Omit<Presenter, 'own'>>(
    PATH,
    { method: 'POST', body: form },
    requireHostedAccount(),
  )
  for (const listener of listeners) listener()
  return { ...made, own: true }
}

/** Told when the account got a presenter. */
export function subscribePresenters(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export async function loadPortrait(image: string): Promise<Blob> {
  const response = await fetchWithApiCredentials(image)
  assertDownloaded(response, 'The portrait could not be loaded')
  return response.blob()
}
