export interface BuildInfo {
  appType: 'app' | 'web'
}
