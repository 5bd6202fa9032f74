import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'

export interface RunningProcess {
  pid: number
  /** Begins with Z once it has ended and nobody has asked about it. */
  state: string
  parent: number
  group: number
  command: string
}

const COLUMNS = 'pid=,stat=,ppid=,pgid=,args='
const MAX_LIST_BYTES = 64 * 1024 ** 2

/** Of the whole system; not for Windows. */
export function runningProcesses(): RunningProcess[] {
  // Small Linux systems lack `ps`.
  const lines = process.platform === 'linux' ? processesOfLinux() : processesOfPs()
  return lines.map((line) => {
    const [pid, state = '', parent, group, ...command] = line.trim().split(/\s+/)
    return {
      pid: Number(pid),
      state,
      parent: Number(parent),
      group: Number(group),
      command: command.join(' '),
    }
  })
}

function processesOfPs(): string[] {
  const list = execFileSync('ps', ['-axwwo', COLUMNS], { encoding: 'utf8', maxBuffer: MAX_LIST_BYTES })
  return list.trimEnd().split('\n')
}

function processesOfLinux(): string[] {
  const pids = readdirSync('/proc').filter(Number)
  return pids.flatMap((pid) => {
    try {
      const [state, parent, group] = readFileSync(`/proc/${pid}/stat`, 'utf8')
        .replace(/.*\) /s, '')
        .split(' ')
      const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ')
      return [`${pid} ${state} ${parent} ${group} ${command}`]
    } catch {
      return [] // it has gone
    }
  })
}
