// One section of vantry.ini, read at once. What it lacks reads as 0, false or empty.
#pragma once

#include <memory>
#include <string>

#include "zibdb/config.h"

class SettingsSection {
 public:
  explicit SettingsSection(const char* name);
  ~SettingsSection();
  SettingsSection(const SettingsSection&) = delete;
  SettingsSection& operator=(const SettingsSection&) = delete;

  bool isEmpty() const { return table_->count == 0; }
  std::string text(const char* key) const;
  bool isTrue(const char* key) const;
  int number(const char* key) const;
  double real(const char* key) const;

 private:
  std::unique_ptr<ProfileSection> table_;
};

void writeSetting(const char* section, const char* key, int value);
void writeSetting(const char* section, const char* key, double value);
