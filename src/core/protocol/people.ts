export interface PeopleRequests {}

export interface PeoplePushes {}
