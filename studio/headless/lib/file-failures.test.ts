/*
 * Checks that a failed write becomes an error naming the file and the reason, whether the code is
 * a property of the error or stands only in its message.
 */
import { expect, it } from 'vitest'
import { towards, writeFailure } from './file-failures'

it.each([
  [{ code: 'ENOSPC', message: 'ENOSPC: no space left on device, write' }, 'the disk is full'],
  [{ message: "download.saveAs: EROFS: read-only file system, open '/a.tmp'" }, 'can only be read'],
  [{ code: 'EACCES', message: '' }, 'you may not write there'],
  [{ code: 'ENOENT', syscall: 'mkdir' }, 'its folder could not be made'],
])('names the file that could not be written: %o', (error, reason) => {
  expect(writeFailure(error, '/films/a.mp4')).toMatchObject({
    message: expect.stringMatching(new RegExp(`^/films/a.mp4 could not be written: .*${reason}`)),
  })
})

it('leaves other failures as they are', () => {
  // ENOENT means a missing folder only with the syscall `mkdir`; without it, `towards` must
  // rethrow this same object.
  const missing = Object.assign(new Error('ENOENT: no such file'), { code: 'ENOENT' })
  const write = () => {
    throw missing
  }
  expect(() => towards('/films/a.mp4', write)).toThrow(missing)
})
