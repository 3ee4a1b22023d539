import { FileTextIcon, type IconComponent, KeyIcon, NetworkIcon, ServerIcon } from '../kit/icons.ts';

export type AddProfileMethodKey = 'automatic' | 'import' | 'ad' | 'local-ad';

export interface AddProfileMethod {
  id: AddProfileMethodKey;
  label: string;
  description: string;
  /** What happens after the button is pressed. */
  signIn?: string;
  Icon: IconComponent;
}

/** What is offered first. */
const automatic: AddProfileMethod = {
  id: 'automatic',
  label: 'Automatic Set Up',
  description:
    'Enter the credentials to access the network you want to connect to. These credentials are provided by your network admin.',
  Icon: KeyIcon,
};

export const addProfileMethods: readonly AddProfileMethod[] = [
  automatic,
  {
    id: 'import',
    label: 'Manual Import',
    description:
      'Use this option if you already have a configuration file from your network admin. The file must be a valid .ovpn profile.',
    Icon: FileTextIcon,
  },
  {
    id: 'ad',
    label: 'Microsoft AD',
    description: 'Sign in with Microsoft Active Directory to retrieve the certificates available for your account.',
    signIn:
      'A browser window will open for Microsoft sign-in. After authentication, return here to choose a certificate.',
    Icon: NetworkIcon,
  },
  {
    id: 'local-ad',
    label: 'Local AD',
    description:
      'Use your local Active Directory session to retrieve the certificates available for your account on this machine.',
    signIn: 'Use your current local Active Directory identity to request the certificates available for this device.',
    Icon: ServerIcon,
  },
];

export const findAddProfileMethod = (offered: readonly AddProfileMethod[], key: AddProfileMethodKey) =>
  offered.find(({ id }) => id === key) ?? automatic;
