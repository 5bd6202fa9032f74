export default {
  player: {
    outputLevel: '출력 레벨',
    pause: '일시 정지',
    play: '재생',
    position: '위치',
    controls: '재생 컨트롤',
    duration: '지속 시간',
  },
}
