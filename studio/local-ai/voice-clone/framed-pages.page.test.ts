/*
 * Loads each framed page in an iframe and checks that it answers only its parent window, and only
 * under the page's own origin. Each of the two forged events breaks one of these conditions, and a
 * genuine message follows them. The second test makes frames fail to load and expects the callers
 * that open them to reject.
 */
import { expect, it, vi } from 'vitest'
import { resolveBrowserAssetUrl } from './asset-address'
import { openHostPage } from './speech-container'
import { TOKENIZER_SANDBOX_SOURCE } from './tokenizer-messages'
import { postTokenizerSandboxRequest } from './tokenizer-requests'
import { CLIENT_SOURCE } from './tts-messages'

it.each([
  ['host.html', { source: CLIENT_SOURCE, action: 'dispose' }],
  ['tokenizer-sandbox.html', { source: TOKENIZER_SANDBOX_SOURCE, type: 'request', action: 'encodeText' }],
])('%s answers the studio alone', async (page, request) => {
  const frame = document.createElement('iframe')
  frame.src = resolveBrowserAssetUrl(page)
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve))
  document.body.append(frame)
  await loaded
  const answered: string[] = []
  window.addEventListener('message', ({ data, source }) => {
    if (source === frame.contentWindow && data.type === 'response') answered.push(data.requestId)
  })
  const inner = frame.contentWindow!
  // Built by hand because postMessage fills in the true source and origin, while a constructed
  // event can claim others.
  const receive = (requestId: string, source: Window, origin: string) => {
    const data = { ...request, requestId }
    inner.dispatchEvent(new MessageEvent('message', { data, source, origin }))
  }
  receive('another site', window, 'https://elsewhere.example')
  receive('another window', inner, location.origin)
  // Requests are answered in their order.
  inner.postMessage({ ...request, requestId: 'studio' }, location.origin)
  // An answer to this last request means the forged ones had their turn, so the exact comparison
  // below proves they stayed unanswered.
  await expect.poll(() => answered).toContain('studio')
  expect(answered).toEqual(['studio'])
  frame.remove()
})

it('tells when such a page does not load', async () => {
  const address = vi.spyOn(HTMLIFrameElement.prototype, 'src', 'set').mockImplementation(function (
    this: HTMLIFrameElement,
  ) {
    // Assigning src here would call the mock again without end.
    this.setAttribute('src', 'http://127.0.0.1:1/')
  })
  await expect(openHostPage({ take() {} })).rejects.toThrow('could not be loaded')
  const asked = postTokenizerSandboxRequest({ action: 'encodeText', modelKey: 'any', text: 'hi' })
  await expect(asked).rejects.toThrow('Failed to load')
  address.mockRestore()
})
