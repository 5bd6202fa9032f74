import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { runProgram } from '@/headless/lib/outside-programs'
import { SignInStore, type TextStore } from './sign-in-store'

const CIPHER = 'aes-256-gcm'
const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16
const SERVICE = 'quobrix-studio'

/** On the disk where the system keeps the key of it, else only as long as the app runs. */
export async function openSecretStore(file: string, profile: string): Promise<TextStore> {
  const key = await systemKey(profile)
  return key ? encryptedStore(new SignInStore(file), key) : memoryStore()
}

function encryptedStore(store: TextStore, key: Buffer): TextStore {
  return {
    getItem(name) {
      const sealed = store.getItem(name)
      return sealed === null ? null : open(sealed, name, key)
    },
    setItem: (name, value) => store.setItem(name, seal(value, name, key)),
  }
}

function memoryStore(): TextStore {
  const values = new Map<string, string>()
  return {
    getItem: (name) => values.get(name) ?? null,
    setItem: (name, value) => void values.set(name, value),
  }
}

function seal(value: string, name: string, key: Buffer): string {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv(CIPHER, key, nonce).setAAD(Buffer.from(name))
  const content = Buffer.concat([cipher.update(value, 'utf8'), cipher.final()])
  return Buffer.concat([nonce, cipher.getAuthTag(), content]).toString('base64')
}

/** Null for a value of another key: the person signs in again. */
function open(sealed: string, name: string, key: Buffer): string | null {
  const bytes = Buffer.from(sealed, 'base64')
  const start = NONCE_BYTES + TAG_BYTES
  try {
    const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE_BYTES))
      .setAAD(Buffer.from(name))
      .setAuthTag(bytes.subarray(NONCE_BYTES, start))
    return decipher.update(bytes.subarray(start), undefined, 'utf8') + decipher.final('utf8')
  } catch {
    return null
  }
}

/** From the secret storage of the system, where it is made at the first use; null where there is none. */
async function systemKey(profile: string): Promise<Buffer | null> {
  const storage = process.platform === 'darwin' ? macKeychain(profile) : secretService(profile)
  try {
    const known = await storage.read().catch(() => '')
    if (known) return keyOf(known)
    await storage.write(randomBytes(KEY_BYTES).toString('hex'))
    return keyOf(await storage.read())
  } catch {
    return null
  }
}

function keyOf(text: string): Buffer | null {
  const key = Buffer.from(text.trim(), 'hex')
  return key.length === KEY_BYTES ? key : null
}

interface KeyStorage {
  read(): Promise<string>
  /** The key goes in by the standard input: every user can see the arguments of a program. */
  write(key: string): Promise<unknown>
}

function secretService(profile: string): KeyStorage {
  const names = ['service', SERVICE, 'profile', profile]
  return {
    read: () => run('secret-tool', ['lookup', ...names]),
    write: (key) => run('secret-tool', ['store', `--label=${profile}`, ...names], key),
  }
}

function macKeychain(profile: string): KeyStorage {
  const account = JSON.stringify(profile)
  return {
    read: () => run('security', ['find-generic-password', '-s', SERVICE, '-a', profile, '-w']),
    write: (key) =>
      run('security', ['-i'], `add-generic-password -U -s ${SERVICE} -a ${account} -w ${key}\n`),
  }
}

async function run(program: string, args: readonly string[], input = ''): Promise<string> {
  return (await runProgram(program, args, { input })).stdout.toString('utf8')
}
