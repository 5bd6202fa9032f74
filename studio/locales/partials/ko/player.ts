/**
 * Korean labels for the player's level, position, controls and duration.
 */
export default {
  player: {
    outputLevel: '출력 레벨',
    position: '위치',
    controls: '재생 컨트롤',
    duration: '지속 시간',
  },
}
