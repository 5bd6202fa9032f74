/*
 * Checks that pasted folder paths turn into addresses with one slash at the end and escaped spaces
 * and hash signs, and that a relative or empty path throws.
 */
import { expect, it } from 'vitest'
import { assetRootPathToUrl } from './model-assets'

it.each([
  [' "C:\\models\\moss\\" ', 'file:///C:/models/moss/'],
  ['/models/a voice #1/', 'file:///models/a%20voice%20%231/'],
  ['https://a.io/moss', 'https://a.io/moss/'],
])('finds the folder %s at %s', (path, address) => {
  expect(assetRootPathToUrl(path)).toBe(address)
})

it('refuses what is no folder', () => {
  expect(() => assetRootPathToUrl('models/moss')).toThrow('Unsupported local path format: models/moss')
  expect(() => assetRootPathToUrl(' "" ')).toThrow('Enter a local browser ONNX model root path first.')
})
