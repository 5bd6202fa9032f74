/**
 * Korean texts for account settings, signing in to the desktop app and reporting a problem.
 * autosaveEvery_one has the 1 written into it, while autosaveEvery_other fills in {{count}}, so 5
 * gives 5분마다; both would read the same for 1.
 */
const account = {
  label: '계정',
  settings: '설정',
  tabs: {
    general: '일반',
    editing: '편집',
    agents: '에이전트',
    privacy: '개인정보 보호',
    account: '계정',
  },
  autosave: '자동 저장',
  autosaveDescription: '작업하는 동안 열린 프로젝트를 저장하는 간격입니다.',
  autosaveOff: '끔',
  autosaveEvery_one: '1분마다',
  autosaveEvery_other: '{{count}}분마다',
  showFilmstrips: '필름스트립',
  showFilmstripsDescription: '타임라인의 비디오 클립에 화면을 표시합니다.',
  updates: '업데이트',
  update: {
    check: '업데이트 확인',
    checking: '확인 중',
    downloading: '다운로드 중',
    installing: '저장 후 다시 시작하는 중',
    move: '응용 프로그램으로 이동',
  },
  signOut: '로그아웃',
}

/**
 * In continueAs, (으)로 shows both particle forms, because the right one depends on the last sound
 * of the inserted name. The <b> pair in openTip is markup to keep around the app name.
 */
const auth = {
  desktop: {
    title: '데스크톱 앱에 로그인',
    description: '브라우저가 이 컴퓨터의 Quobrix Studio에 로그인을 전달합니다.',
    continueAs: '{{name}}(으)로 계속',
    otherAccount: '다른 계정 사용',
    opening: '앱에 로그인하는 중…',
    doneTitle: '로그인했습니다',
    doneDescription: '데스크톱 앱에서 계속하세요. 이 탭은 닫아도 됩니다.',
    openTip: '아무것도 열리지 않았나요? 브라우저가 <b>Quobrix Studio</b>를 열도록 허용하세요.',
    openAgain: '앱 열기',
    failed: '로그인하지 못했습니다. 다시 시도하거나 앱에서 다시 시작하세요.',
    invalid: '유효하지 않은 로그인 링크입니다. 앱에서 다시 시작하세요.',
  },
}

/**
 * The description promises that file and people's names stay out of the report, so it must change
 * if the report's contents do.
 */
const privacy = {
  report: {
    title: '문제 신고',
    description: '보고서에는 실패한 요청의 단계가 담기며, 파일과 사람의 이름은 담기지 않습니다.',
    note: '무엇이 잘못되었나요?',
    withMessages: '대화 내용 포함',
    sent: '감사합니다. 보고서를 보냈습니다.',
    failed: '보고서를 보내지 못했습니다',
  },
}

export default { account, auth, privacy }
