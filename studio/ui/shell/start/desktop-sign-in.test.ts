/*
 * Checks which requests of the desktop app are accepted, and what the return address from Google
 * carries over. Both tests start from one valid query and change a single thing about it.
 */
import { expect, test } from 'vitest'
import { desktopSignInReturnUrl, validateDesktopSignInRequest } from './desktop-sign-in'

/**
 * As long as a SHA-256 hash in base64url without padding.
 */
const CHALLENGE = 'c'.repeat(43)
const query = (changes: Record<string, string> = {}) =>
  `?${new URLSearchParams({
    client_id: 'quobrix-desktop',
    state: 'abcdefghij-01234',
    code_challenge: CHALLENGE,
    code_challenge_method: 'S256',
    ...changes,
  })}`

// The valid state has 16 characters, the fewest allowed, so the one with 15 fails. A 44th
// character in the challenge passes only as the padding sign.
test.each([
  ['as the app sends it', query(), true],
  ['with a padded challenge', query({ code_challenge: `${CHALLENGE}=` }), true],
  ['with a challenge that is too long', query({ code_challenge: `${CHALLENGE}c` }), false],
  ['with a short state', query({ state: 'abcdefghij-0123' }), false],
  ['with two states', `${query()}&state=abcdefghij-01234`, false],
  ['of another client', query({ client_id: 'somebody' }), false],
  ['with an open challenge', query({ code_challenge_method: 'plain' }), false],
  ['without a challenge', query().replace('code_challenge=', 'challenge='), false],
  ['longer than any request', `${query()}&${'x'.repeat(4096)}`, false],
])('a request %s', (_, text, isValid) => {
  expect(validateDesktopSignInRequest(text) !== null).toBe(isValid)
})

test('the way back from Google keeps the request and nothing else of the address', () => {
  const back = (extra: string) =>
    new URL(desktopSignInReturnUrl(`https://studio.example/sign-in/desktop${query()}${extra}`))
  const plain = back('&next=https://elsewhere.example')
  expect(plain.origin).toBe('https://studio.example')
  // Compares text, so the order counts too: the fields are written in the order of FORM_BY_FIELD,
  // which query() shares.
  expect(plain.search).toBe(`${query()}&desktop_oauth=return`)
  expect(back('&desktop_transport=dev-ipc').searchParams.get('desktop_transport')).toBe('dev-ipc')
  expect(() => desktopSignInReturnUrl('https://studio.example/?state=x')).toThrow('Invalid desktop sign-in')
})
