/**
 * Korean texts for planning a video before it is made: the brief, scenes, comments, approval and
 * build progress. Korean puts the whole before the part, so card.building with total 5 and ready 2
 * reads 5개 중 2개 완료; swapping the placeholders would reverse its meaning. totalOf adds the balance
 * to the cost that total shows alone. changeDraft ends in a space so that text can follow it
 * directly, and trimming it would join the two. The direction texts planVoice and planPace show
 * what the plan itself chose. Keys such as 'built-in' and 'code-layer' are quoted because of the
 * hyphen.
 */
export default {
  planner: {
    planViewLabel: '플랜',
    back: '플랜으로 돌아가기',
    unpriced: '{{count}}개 가격 미정',
    approving: '승인 중…',
    card: {
      total: '총 약 {{count}}크레딧',
      totalOf: '총 약 {{count}}크레딧(잔액 {{balance}})',
      building: '제작 중 · {{total}}개 중 {{ready}}개 완료',
      change: '채팅으로 변경',
      changeDraft: '플랜 변경: ',
      run: '플랜 실행',
    },
    tabsLabel: '플랜과 편집',
    tabs: {
      plan: '플랜',
      editor: '편집기',
    },
    editor: {
      loading: '편집기를 불러오는 중입니다',
    },
    phase: {
      planning: '계획 중',
      building: '제작 중',
      built: '완성',
    },
    brief: {
      goal: '목표',
      audience: '시청 대상',
      look: '스타일',
      voice: '목소리',
      music: '음악',
      bpm: '{{count}} BPM',
    },
    voiceKind: {
      person: '내 목소리',
      none: '목소리 없음',
    },
    voice: {
      play: '{{name}} 샘플 재생',
      stop: '{{name}} 샘플 정지',
      failed: '샘플을 재생하지 못했습니다',
    },
    music: {
      'built-in': '내장 음악',
      generated: '생성한 음악',
      library: '내 에셋에서',
      none: '음악 없음',
    },
    pacing: {
      calm: '차분하게',
      steady: '보통',
      brisk: '빠르게',
    },
    script: {
      description_one: '장면 {{count}}개, {{length}}',
      description_other: '장면 {{count}}개, {{length}}',
      target: '/ {{count}}초',
      voice: '목소리',
      narration: '장면 {{number}}의 내레이션',
      noNarration: '내레이션 없음',
      onScreen: '화면 글자',
      speed: '초당 {{number}}단어',
    },
    direction: {
      planVoice: '플랜대로: {{name}}',
      pace: '속도감',
      paceOf: '장면 {{number}}의 속도감',
      planPace: '플랜대로: {{pace}}',
    },
    none: {
      title: '아직 계획이 없습니다',
      text: '어시스턴트에게 영상을 요청하면 계획이 장면별로 여기에 나타나며, 바꾸고 승인할 수 있습니다.',
    },
    visual: {
      footage: '촬영 영상',
      stock: '스톡 영상',
      generated: '생성',
      avatar: '진행자',
      'code-layer': '그래픽',
    },
    comment: {
      add: '댓글',
      label: '선택한 단어에 댓글',
      placeholder: '무엇을 바꿀까요?',
      refused:
        '이 계획에는 처리되지 않은 댓글이 {{count}}개 있습니다. 먼저 어시스턴트에게 일부를 처리하게 하세요.',
    },
    sources: {
      label: '출처',
    },
    wordings: {
      narration: '다르게 말하기',
      onScreenText: '화면에 넣을 다른 말',
      beat: '장면의 다른 이름',
    },
    outlines: {
      title: '고를 수 있는 구성안',
      take: '“{{title}}” 사용',
      use: '이 구성안 사용',
    },
    state: {
      making: '만드는 중',
      queued: '대기 중',
      ready: '완료',
      failed: '실패',
    },
    summary: {
      approve: '승인하고 제작',
      approveHint: '에이전트가 장면별로 영상을 제작합니다. 나중에 모두 바꿀 수 있습니다.',
      connecting: '에이전트에 연결 중…',
      material: '자료',
      versions: '버전',
      restore: '버전 {{version}} 복원',
      current: '현재',
    },
    dock: {
      label: '제안',
      suggestions: {
        shorter: '더 짧게',
        hook: '더 강렬한 도입부로',
        simpler: '더 쉬운 말로',
        faster: '더 빠르게',
      },
    },
  },
}
