/** Identifies an account on this computer. */
export interface AccountKey {
  email: string;
  company_name: string;
  device_id: string;
}

export interface Account extends AccountKey {
  active: boolean;
  revoked: boolean;
  ws_connected: boolean;
  ws_url: string;
  gateways: string[];
  active_gateway: string;
}

export interface AccountCalls {
  'GET /available_accounts': () => { accounts: (Account & { has_totp_qr: boolean })[] };
  'POST /client_login': (sent: { json: { email: string; company_name: string; enrollment_token: string } }) => {
    enrolled: boolean;
  };
  'POST /switch_account': (sent: { json: AccountKey }) => void;
  'POST /remove_account': (sent: { json: AccountKey }) => void;
  'POST /select_gateway': (sent: { json: AccountKey & { gateway: string } }) => void;
}
