/**
 * Korean texts for importing numbered images as one clip; the description sets the minimum at
 * three images.
 */
export default {
  mediaImport: {
    sequences: '번호가 매겨진 이미지를 하나의 클립으로 가져오기',
    sequencesDescription:
      'shot_0001.png, shot_0002.png처럼 번호가 매겨진 이미지를 세 장 이상 함께 선택하면 하나의 비디오가 됩니다.',
    sequenceFps: '이미지 시퀀스의 프레임 속도',
    projectRate: '프로젝트와 동일',
  },
}
