export const changelog = { initialRelease: '첫 출시' }

export default { changelog }
