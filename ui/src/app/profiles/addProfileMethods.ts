import { FileTextIcon, type IconComponent, KeyIcon, NetworkIcon, ServerIcon } from '../kit/icons.ts';

export type AddProfileMethodKey = 'automatic' | 'import' | 'ad' | 'local-ad';

/** Its texts are in the catalogue under the same id. */
export interface AddProfileMethod {
  id: AddProfileMethodKey;
  Icon: IconComponent;
}

/** The default method. */
const automatic: AddProfileMethod = { id: 'automatic', Icon: KeyIcon };

export const addProfileMethods: readonly AddProfileMethod[] = [
  automatic,
  { id: 'import', Icon: FileTextIcon },
  { id: 'ad', Icon: NetworkIcon },
  { id: 'local-ad', Icon: ServerIcon },
];

export const findAddProfileMethod = (offered: readonly AddProfileMethod[], key: AddProfileMethodKey) =>
  offered.find(({ id }) => id === key) ?? automatic;
