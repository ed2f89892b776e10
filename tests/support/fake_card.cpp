#include <p11-kit/pkcs11.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <string>

// A card library that behaves badly. FAKE_CARD says how: "wrong", "last", "locked", "removed",
// "two-keys", "hang", "crash", "noise". FAKE_CARD_CERTIFICATE is the file of its one certificate.

namespace {

constexpr CK_OBJECT_HANDLE certificate = 1;
int found;                      // how many objects the search has left
CK_OBJECT_CLASS searched_kind;  // what it is for

bool behaves(const char* how) {
  const char* value = std::getenv("FAKE_CARD");
  return value && std::strcmp(value, how) == 0;
}

CK_RV initialize(void*) {
  if (behaves("noise")) ::write(1, "Driver 1.0 ready\n", 17);
  return CKR_OK;
}

CK_RV slot_list(CK_BBOOL, CK_SLOT_ID* slots, CK_ULONG* count) {
  if (slots) slots[0] = 0;
  *count = 1;
  return CKR_OK;
}

CK_RV token_info(CK_SLOT_ID, CK_TOKEN_INFO* info) {
  std::memset(info, ' ', sizeof *info);
  std::memcpy(info->label, "B\xFCro", 4);  // older cards know nothing of UTF-8
  info->flags = behaves("last") ? CKF_USER_PIN_FINAL_TRY : 0;
  return CKR_OK;
}

CK_RV open_session(CK_SLOT_ID, CK_FLAGS, void*, CK_NOTIFY, CK_SESSION_HANDLE* session) {
  *session = 1;
  return CKR_OK;
}

CK_RV with_session(CK_SESSION_HANDLE) {
  return CKR_OK;
}

CK_RV login(CK_SESSION_HANDLE, CK_USER_TYPE, CK_UTF8CHAR*, CK_ULONG) {
  if (behaves("wrong") || behaves("last")) return CKR_PIN_INCORRECT;
  if (behaves("locked")) return CKR_PIN_LOCKED;
  if (behaves("removed")) return CKR_DEVICE_REMOVED;
  if (behaves("hang")) ::sleep(600);
  if (behaves("crash")) std::abort();
  return CKR_OK;
}

CK_RV find_init(CK_SESSION_HANDLE, CK_ATTRIBUTE* pattern, CK_ULONG) {
  searched_kind = *static_cast<CK_OBJECT_CLASS*>(pattern->pValue);
  found = searched_kind == CKO_CERTIFICATE ? 1 : behaves("two-keys") ? 2 : 0;
  return CKR_OK;
}

CK_RV find(CK_SESSION_HANDLE, CK_OBJECT_HANDLE* objects, CK_ULONG, CK_ULONG* count) {
  *count = static_cast<CK_ULONG>(found);
  for (int i = 0; i < found; ++i) objects[i] = certificate + searched_kind + i;
  found = 0;
  return CKR_OK;
}

CK_RV attribute(CK_SESSION_HANDLE, CK_OBJECT_HANDLE, CK_ATTRIBUTE* wanted, CK_ULONG) {
  std::string value = "id";
  if (wanted->type == CKA_VALUE) {
    std::ifstream file(std::getenv("FAKE_CARD_CERTIFICATE"), std::ios::binary);
    value.assign(std::istreambuf_iterator<char>(file), {});
  }
  if (wanted->pValue) std::memcpy(wanted->pValue, value.data(), value.size());
  wanted->ulValueLen = value.size();
  return CKR_OK;
}

}  // namespace

extern "C" CK_RV C_GetFunctionList(CK_FUNCTION_LIST** list) {
  static CK_FUNCTION_LIST functions;
  functions.C_Initialize = initialize;
  functions.C_GetSlotList = slot_list;
  functions.C_GetTokenInfo = token_info;
  functions.C_OpenSession = open_session;
  functions.C_CloseSession = with_session;
  functions.C_Login = login;
  functions.C_Logout = with_session;
  functions.C_FindObjectsInit = find_init;
  functions.C_FindObjects = find;
  functions.C_FindObjectsFinal = with_session;
  functions.C_GetAttributeValue = attribute;
  *list = &functions;
  return CKR_OK;
}
